/** One story through the whole program, as its user lives it. Only the model is scripted. */
import { join } from 'node:path'
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { Folder } from '@larkspan/main/git/testing/Folder.ts'
import type { RecordedRequest, Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startVirtualBoard } from '../tools/virtual-board/startVirtualBoard.ts'
import { pickDevice, showPluginPanel, toolbarButton, verdict } from './support/buildActions.ts'
import { chatOf, composerOf, modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { shownText } from './support/editorActions.ts'
import { Home } from './support/Home.ts'
import { buttonOf, fieldOf, showSettings } from './support/settingsActions.ts'
import { middleOf, partElement, showSimulator, simButton } from './support/simulatorActions.ts'
import { testApp } from './support/testApp.ts'

const SKETCH = `void setup() {
  pinMode(2, INPUT_PULLUP);
  pinMode(13, OUTPUT);
  Serial.begin(9600);
  Serial.println("Ready");
}

void loop() {
  if (digitalRead(2) == HIGH && Serial.read() != '?') return;
  digitalWrite(13, HIGH);
  Serial.println("Ding dong");
  delay(500);
  digitalWrite(13, LOW);
}
`
const CIRCUIT = {
  version: 1,
  parts: [
    { id: 'uno', type: 'wokwi-arduino-uno', top: 0, left: 0 },
    { id: 'lamp', type: 'wokwi-led', top: 140, left: 600 },
    { id: 'r', type: 'wokwi-resistor', top: 220, left: 500 },
    { id: 'bell', type: 'wokwi-pushbutton', top: 40, left: 600 },
  ],
  connections: [
    ['uno:13', 'r:1'],
    ['r:2', 'lamp:A'],
    ['uno:GND.1', 'lamp:C'],
    ['uno:2', 'bell:1.l'],
    ['uno:GND.2', 'bell:2.l'],
  ],
}

const call = (name: string, args: Record<string, unknown> = {}) => ({ name, args })
const arduino = (name: string, args?: Record<string, unknown>) =>
  call(`plugin_arduino-cli-toolchain_${name}`, args)
const read = (file_path: string) => call('read_file', { file_path })
const write = (file_path: string, content: string) => call('write_file', { file_path, content })
const edit = (file_path: string, oldText: string, newText: string) =>
  call('edit_file', { file_path, edits: [{ oldText, newText }] })

/** What the model does for each wish. A chat may hold several, in this order. */
function scriptedModel() {
  const sketch = 'Doorbell/firmware/firmware.ino'
  const script: Record<string, Reply[]> = {
    'A doorbell': [
      { calls: [call('propose_criteria', { criteria: [{ text: 'It rings', verify: 'auto' }] })] },
      { say: 'Is this what you want?' },
    ],
    'Build it': [
      { calls: [read('Doorbell/diagram.json'), read(sketch)] },
      {
        calls: [
          write('Doorbell/diagram.json', JSON.stringify(CIRCUIT)),
          write(sketch, SKETCH.replace('"Ready");', '"Ready")')),
        ],
      },
      { calls: [call('tool_search', { query: 'select_board compile' })] },
      { calls: [arduino('select_board', { query: 'arduino:avr:uno' })] },
      { calls: [arduino('compile')] },
      { say: 'A semicolon is missing.', calls: [edit(sketch, '"Ready")', '"Ready");')] },
      { calls: [arduino('compile')] },
      { say: 'It compiles.' },
    ],
    'Make it louder': [
      { calls: [read('firmware/firmware.ino')] },
      { calls: [edit('firmware/firmware.ino', 'Ding dong', 'DING DONG')] },
      { say: 'Loud enough?' },
    ],
    'Is it still a doorbell': [{ say: 'It still rings.' }],
  }
  return ({ body }: RecordedRequest): Reply => {
    if (!body.tools?.length) return { say: 'Build a doorbell' } // the message of the commit
    const said = JSON.stringify(body.messages)
    const wish = Object.keys(script).findLast((each) => said.includes(each))
    return script[wish ?? '']?.shift() ?? { say: 'That is all.' }
  }
}

/** A failed run prints how far it has come. */
const step = (name: string) => console.log(`Story: ${name}`)

const press = (page: Page, key: AppTextKey) => buttonOf(page, key).first().click()
const showTab = (page: Page, key: AppTextKey) => page.getByRole('tab', { name: tApp(key) }).click()

test('a doorbell, from the first idea to the board, and all of it after a restart', {
  timeout: 600_000,
}, async () => {
  const board = await startVirtualBoard()
  onTestFinished(board.stop)
  await using model = await startModelServer(scriptedModel())
  const home = new Home()
  const backup = new Folder(join(home.path, 'Doorbell.git'))
  backup.git('init', '--bare')
  new Folder(home.path, { '.gitconfig': '[user]\nname = Ada\nemail = ada@example.com\n' })
  const first = await testApp({ home, env: board.env, settings: { extra: modelSettings(model.url) } })
  const { page } = first
  page.setDefaultTimeout(100_000) // one wait covers a compile

  step('a new product')
  await page.keyboard.press('ControlOrMeta+n')
  const dialog = page.getByRole('dialog')
  await dialog.getByText(tMain('projectType.product.title'), { exact: true }).first().click()
  await dialog.locator('input[data-autofocus]').fill('Doorbell')
  await page.keyboard.press('Enter')
  await expect.poll(() => shownText(page)).toContain('void setup')
  const project = new Folder(join(home.workspace, 'Doorbell'))

  step('a check is planned for later')
  await showSettings(page, 'schedule')
  await press(page, 'schedules.new')
  await page.keyboard.type('Doorbell check')
  await fieldOf(dialog, 'schedules.form.prompt').fill('Is it still a doorbell?')
  await fieldOf(dialog, 'schedules.form.preset').click()
  await page.getByRole('option', { name: tApp('schedules.preset.once') }).click()
  await fieldOf(dialog, 'schedules.form.once').fill(localMinute(Date.now() + 90_000))
  await press(page, 'schedules.form.create')
  await dialog.getByRole('article', { name: 'Doorbell check' }).waitFor()
  await page.keyboard.press('Escape')

  step('the agent proposes, the user confirms')
  await say(page, 'A doorbell')
  await untilAnswered(page, 'Is this what you want?')
  await press(page, 'product.proposal.confirmCriteria')
  await page.locator('[data-state="done"]').first().waitFor()

  step('it writes the circuit and the sketch, fails to compile, and repairs')
  for (const _ of ['plan', 'auto']) await composerOf(page).press('Shift+Tab')
  await say(page, 'Build it')
  await untilAnswered(page, 'It compiles.')
  expect(await verdict(page)).toBe(tApp('compile.success'))

  step('it rings in the simulator, which is recorded')
  await showSimulator(page)
  await simButton(page, 'sim.run').click()
  await page.getByText('ev-0002').waitFor()
  await page.mouse.move(...(await middleOf(partElement(page, 'bell'))))
  await page.mouse.down()
  await page.locator('.sim__console', { hasText: 'Ding dong' }).waitFor()
  await page.mouse.up()

  step('it rings on the board')
  await showPluginPanel(page)
  await pickDevice(page, tApp('plugin.arduino.port'), /ttyACM0/)
  await toolbarButton(page, 'Upload').click()
  await page.locator('.toast', { hasText: tApp('compile.uploaded') }).waitFor({ timeout: 90_000 })
  await toolbarButton(page, tApp('panel.monitor')).click()
  await press(page, 'monitor.connect')
  const lines = page.getByRole('log', { name: tApp('panel.monitor') }).locator('> div')
  await lines.getByText('Ready').waitFor()
  await page.getByPlaceholder(tApp('monitor.placeholder')).fill('?')
  await page.keyboard.press('Enter')
  await lines.getByText('Ding dong').waitFor()
  expect(await lines.count()).toBe(2)

  step('review, commit and push')
  await showTab(page, 'sidebar.git')
  await press(page, 'git.panel.notRepo.init')
  await press(page, 'git.review.apply')
  await chatOf(page)
    .getByRole('region', { name: tApp('ai.changes.title') })
    .waitFor({ state: 'detached' })
  await press(page, 'git.changes.stageAll')
  await press(page, 'git.commit.generate')
  await press(page, 'git.commit.button')
  await page.getByText(tApp('git.changes.clean')).waitFor()
  await page.getByPlaceholder(tApp('git.remote.urlForm.placeholder')).fill(backup.root)
  await press(page, 'git.remote.link')
  await press(page, 'git.remote.push')
  await expect.poll(() => backup.git('log', '--all', '--format=%s')).toBe('Build a doorbell')

  step("a background agent's patch is applied")
  await showTab(page, 'sidebar.agents')
  await press(page, 'agents.background.new')
  await fieldOf(page, 'agents.background.prompt').fill('Make it louder')
  await fieldOf(page, 'agents.background.mode').click()
  await page.getByRole('option', { name: tApp('agents.background.mode.write') }).click()
  await press(page, 'agents.background.start')
  await page.getByRole('button', { name: tApp('agents.peek.applySelected', 'en', { n: 1 }) }).click()
  await expect.poll(() => project.read('firmware/firmware.ino')).toContain('DING DONG')

  step('the checkpoint from before is restored')
  await showTab(page, 'sidebar.git')
  await press(page, 'git.checkpoint.restore')
  await press(page, 'git.checkpoint.confirm')
  await expect.poll(() => project.read('firmware/firmware.ino')).toBe(SKETCH)

  step('the planned check has come to the inbox')
  await showTab(page, 'sidebar.agents')
  await page.getByText('It still rings.').waitFor()

  step('quit')
  await page.getByRole('menuitem', { name: tApp('menu.file') }).click()
  await page.getByRole('menuitem', { name: tApp('menu.quit') }).click()
  expect(await first.program.ended).toBe(0)

  step('start again, and it is all there')
  const { page: again, pageErrors } = await testApp({ home, env: board.env })
  again.setDefaultTimeout(100_000)
  await again.getByRole('button', { name: 'Doorbell', exact: true }).click()
  await expect.poll(() => shownText(again)).toBe(SKETCH)
  const statusBar = again.getByRole('contentinfo')
  for (const text of ['Arduino UNO', tApp('ai.mode.auto'), 'Scripted'])
    await statusBar.getByText(text).waitFor()

  await showTab(again, 'sidebar.agents')
  await again.getByText('It still rings.').waitFor()
  await again.getByRole('button', { name: 'A doorbell' }).click()
  await untilAnswered(again, 'It compiles.')

  await showTab(again, 'product.tab')
  await press(again, 'product.refresh')
  await again.keyboard.press('5')
  await again.getByTitle('ev-0002').first().waitFor()

  await showTab(again, 'sidebar.git')
  await buttonOf(again, 'git.remote.push').waitFor()
  expect([...first.pageErrors, ...pageErrors]).toEqual([])
})

/** As a field for date and time takes it. */
function localMinute(time: number): string {
  const date = new Date(time)
  return new Date(time - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
}
