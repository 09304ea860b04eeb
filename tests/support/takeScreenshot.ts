/** Takes the README's picture: a real turn with a scripted model, a real upload, and what the board then prints. */
import { fileURLToPath } from 'node:url'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { startVirtualBoard } from '../../tools/virtual-board/startVirtualBoard.ts'
import { startApp } from './App.ts'
import { pickBoard, pickDevice } from './buildActions.ts'
import { modelSettings, say, untilAnswered } from './chatActions.ts'
import { openProject } from './userActions.ts'

const PICTURE = fileURLToPath(new URL('../../docs/larkspan.png', import.meta.url))
/** Long enough for the waves to fill the plotter. */
const PLOT_MS = 18_000

const BLINK = `const int LED = 9;

void setup() {
  pinMode(LED, OUTPUT);
  Serial.begin(115200);
}

void loop() {
  digitalWrite(LED, HIGH);
  delay(500);
  digitalWrite(LED, LOW);
  delay(500);
}
`
const LOOP = BLINK.slice(BLINK.indexOf('void loop'))
const BREATHING_LOOP = `void loop() {
  // A breath takes two seconds.
  float phase = millis() % 2000 / 2000.0 * TWO_PI;
  int brightness = 127.5 * (1 - cos(phase));
  analogWrite(LED, brightness);
  Serial.println(brightness);
  delay(40);
}
`

const board = await startVirtualBoard()
const call = (name: string, args = {}) => ({ calls: [{ name, args }] })
await using model = await startModelServer([
  { say: 'I read the sketch first.', ...call('read_file', { file_path: 'Breath/Breath.ino' }) },
  call('edit_file', { file_path: 'Breath/Breath.ino', edits: [{ oldText: LOOP, newText: BREATHING_LOOP }] }),
  call('plugin_arduino-cli-toolchain_upload'),
  {
    say: 'The LED breathes now: its brightness follows a **cosine** over two seconds, and each value goes to the serial port, so the plotter shows the wave.',
  },
])
const extra = { ...modelSettings(model.url), agentMode: 'auto' }
const app = await startApp({
  settings: { extra, theme: 'light' },
  env: board.env,
  viewport: { width: 1440, height: 900 },
})
try {
  const { page, home } = app
  page.setDefaultTimeout(60_000)
  await openProject(page, home.makeSketch('Breath', { 'Breath.ino': BLINK }))
  await pickBoard(page, 'Arduino UNO')
  await pickDevice(page, tApp('plugin.arduino.port'), /ttyACM0/)
  await say(page, 'Let the LED breathe instead of blinking, and plot it.')
  await untilAnswered(page, 'The LED breathes now')
  await page.keyboard.press('ControlOrMeta+Shift+m')
  await page.getByRole('tab', { name: tApp('panel.plotter') }).click()
  await page.getByRole('tab', { name: tApp('sidebar.files') }).click()
  await page.waitForTimeout(PLOT_MS)
  await page.screenshot({ path: PICTURE })
  console.log(PICTURE)
} finally {
  await app.stop()
  await board.stop()
}
