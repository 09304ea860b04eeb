/** The whole road: a wish in the chat becomes a sketch, firmware on the virtual board, and what that board prints. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { RecordedRequest, Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { expect, onTestFinished, test } from 'vitest'
import { startVirtualBoard } from '../tools/virtual-board/startVirtualBoard.ts'
import { verdict } from './support/buildActions.ts'
import { modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'

const SKETCH = `void setup() {
  pinMode(LED_BUILTIN, OUTPUT);
  Serial.begin(9600);
}

void loop() {
  digitalWrite(LED_BUILTIN, !digitalRead(LED_BUILTIN));
  Serial.print("LED is ");
  Serial.println(digitalRead(LED_BUILTIN) ? "on" : "off");
  delay(200);
}
`

const call = (name: string, args: Record<string, unknown> = {}) => ({ calls: [{ name, args }] })
const arduino = (name: string, args?: Record<string, unknown>) =>
  call(`plugin_arduino-cli-toolchain_${name}`, args)

/** Goes through its steps, then reads the serial log until the board has blinked. */
function blinkingModel(port: string) {
  const steps: Reply[] = [
    { say: 'I make a project.', ...call('create_project', { name: 'Blink', type: 'arduino' }) },
    call('read_file', { file_path: 'Blink/Blink.ino' }),
    call('write_file', { file_path: 'Blink/Blink.ino', content: SKETCH }),
    arduino('select_board', { query: 'arduino:avr:uno' }),
    arduino('select_port', { query: port }),
    arduino('compile'),
    arduino('upload'),
    arduino('serial_log_open', { baud: 9600 }),
  ]
  return async ({ body }: RecordedRequest, index: number): Promise<Reply> => {
    if (steps[index]) return steps[index]
    if (/LED is on.*LED is off/.test(JSON.stringify(body.messages))) return { say: 'The LED blinks.' }
    await delay(1000)
    return arduino('serial_log', { line: 20 + index })
  }
}

test.each(['openai', 'claude'])(
  'over %s the agent writes, compiles and uploads a blinking LED, and reads it',
  async (protocol) => {
    const board = await startVirtualBoard()
    onTestFinished(board.stop)
    await using model = await startModelServer(blinkingModel(board.port))
    const extra = { ...modelSettings(model.url, protocol), agentMode: 'auto' }
    const { page, home, pageErrors } = await testApp({ settings: { extra }, env: board.env })

    page.setDefaultTimeout(100_000) // one wait covers a compile, an upload and the board's reset
    await say(page, 'Make the LED of my Uno blink.')
    await untilAnswered(page, 'The LED blinks.')

    expect(readFileSync(join(home.workspace, 'Blink', 'Blink.ino'), 'utf8')).toBe(SKETCH)
    expect(await page.locator('.monaco-editor .view-lines').innerText()).toContain('digitalWrite')
    expect(JSON.stringify(model.requests.at(-1)?.body.messages)).toMatch(/COMPILE OK.*UPLOAD OK/)
    expect(await verdict(page)).toBe('Upload successful')
    expect(model.requests.filter(({ refusal }) => refusal)).toEqual([])
    expect(pageErrors).toEqual([])
  },
)
