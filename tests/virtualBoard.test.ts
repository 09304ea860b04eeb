import { openLinePort } from '@larkspan/main/toolchain/serial/openLinePort.ts'
import { expect, onTestFinished, test } from 'vitest'
import { freshHome } from '../tools/arduino-cli/testing.ts'
import { startVirtualBoard } from '../tools/virtual-board/startVirtualBoard.ts'

// It never falls silent by itself, and an uploader waits for silence.
const SKETCH = `
void setup() { Serial.begin(115200); Serial.println("hello"); }
void countWhileTalking() { for (int n = 0;; Serial.println(n)) while (Serial.read() == 'x') n++; }
void loop() {
  if (Serial.peek() == '#') { Serial.println("counting"); countWhileTalking(); }
  if (Serial.available()) Serial.println(Serial.readStringUntil('\\n').toInt() * 2);
  Serial.print('.');
  delay(20);
}`

async function listen(path: string) {
  const lines: string[] = []
  const closed = Promise.withResolvers<Error | undefined>()
  const port = await openLinePort({
    path,
    baudRate: 115200,
    onLine: (line) => lines.push(line),
    onClose: closed.resolve,
  })
  onTestFinished(port.close)
  const hears = (part: string) => expect.poll(() => lines.join()).toContain(part)
  return { port, hears, closed: closed.promise }
}

test('the board is listed, takes uploads, talks, and survives its cable being pulled', {
  timeout: 180_000,
}, async () => {
  const board = await startVirtualBoard()
  onTestFinished(board.stop)
  const { cli, json, env } = freshHome({ 'Double/Double.ino': SKETCH })
  Object.assign(env, board.env)
  expect((await json('board', 'list')).detected_ports).toMatchObject([
    { port: { address: board.port }, matching_boards: [{ fqbn: 'arduino:avr:uno' }] },
  ])

  for (const fqbn of ['arduino:avr:uno', 'arduino:avr:nano:cpu=atmega328old']) {
    const upload = await cli('compile', '-u', '-t', '-v', '-b', fqbn, '-p', board.port, 'Double')
    expect(upload).toMatchObject({ code: 0, stderr: expect.stringContaining('bytes of flash verified') })
  }
  const first = await listen(board.port)
  await first.hears('hello')
  await first.port.write('21\n')
  await first.hears('42')
  void first.port.write('#')
  await first.hears('counting')
  void first.port.write('x'.repeat(3000))
  await first.hears('3000')

  await board.unplug()
  expect(await first.closed).toBeInstanceOf(Error)
  expect(await json('board', 'list')).toEqual({ detected_ports: null })
  await board.plugIn()
  const second = await listen(board.port)
  await second.hears('hello')
})
