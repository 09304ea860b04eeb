/** A toolchain plugin that the program has never heard of gets its panel, and builds its projects. */

import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { appRoot } from '@larkspan/main/base/folders.ts'
import { digestOf } from '@larkspan/main/toolchain/plugins/testing/packages.ts'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { expect, onTestFinished, test } from 'vitest'
import {
  build,
  pickDevice,
  showPluginPanel,
  toolbarButton,
  verboseOutput,
  verdict,
} from './support/buildActions.ts'
import { installPlugin } from './support/installPlugin.ts'
import { testApp } from './support/testApp.ts'
import { choose, openProject, typeAtEnd } from './support/userActions.ts'

/**
 * A command that prints each word on a line of its own, run by the Node binary that runs the
 * tests, so it needs no shell or echo program. Here argv holds the binary and then the words,
 * hence slice(1): echo('t13', 't85') prints two lines, which a selector shows as two choices, and
 * '1 MHz' stays one.
 */
const echo = (...words: string[]) => [process.execPath, '-p', 'process.argv.slice(1).join("\\n")', ...words]

/**
 * The placeholders in commands go by a selector's key, not its id: the selector 'chip' fills
 * {board} and 'clock' fills {speed}. With t85 and 1 MHz chosen, 'erased {board} at {speed}'
 * becomes 'erased t85 at 1 MHz'. There is no detection here, so a test that needs a toolchain
 * folder adds it.
 */
const PLUGIN: PluginManifest = {
  id: 'tiny',
  name: 'Tiny Chips',
  version: '1.0.0',
  projectDetection: { type: 'firmware', markers: [{ file: 'tiny.toml' }] },
  capabilities: {
    compile: { transport: 'cli', command: echo('building for {board} at {speed}'), stream: true },
  },
  devicePanel: {
    id: 'chips',
    selectors: [
      { id: 'chip', key: 'board', title: 'Chip', source: { transport: 'cli', command: echo('t13', 't85') } },
      { id: 'clock', key: 'speed', title: 'Clock', source: { transport: 'cli', command: echo('1 MHz') } },
    ],
    actions: [
      {
        id: 'erase',
        title: 'Erase',
        kind: 'action',
        placement: 'device-panel.action',
        transport: 'cli',
        cli: { command: echo('erased {board} at {speed}') },
      },
    ],
  },
  settings: [
    {
      id: 'net',
      title: 'Network',
      settings: [
        { key: 'net.mirrors', title: 'Mirrors', type: 'urlArray' },
        { key: 'net.delay', title: 'Delay', type: 'number' },
      ],
    },
  ],
}

test('its project is matched, and its selector, action and compiler work together', async () => {
  const app = await testApp()
  const { page, home } = app
  await installPlugin(app, { ...PLUGIN, detection: { validateFile: 'tiny-tool' } })
  const project = home.makeProject('Lamp', { 'tiny.toml': '' })
  await openProject(page, project)
  await page.getByRole('dialog').getByText('this project uses Tiny Chips toolchain').waitFor()
  await page.getByRole('button', { name: tApp('toolchainPrompt.gotIt') }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(JSON.parse(readFileSync(join(project, '.pelorand.json'), 'utf8')).toolchain).toBe('tiny')

  await showPluginPanel(page, 'Tiny Chips')
  await page.getByRole('button', { name: tApp('toolchain.choose') }).click()
  await choose(page, home.makeProject('tiny-sdk', { 'tiny-tool': '' }))
  await page.getByText(tApp('toolchain.ready')).waitFor()
  await pickDevice(page, 'Chip', 't85')
  await pickDevice(page, 'Clock', '1 MHz')
  // The button is looked up by the name of the bound toolchain, so this helper works only while
  // Tiny Chips is the current one.
  const switchTo = async (name: string) => {
    await page.getByRole('button', { name: tApp('toolchain.named', 'en', { name: 'Tiny Chips' }) }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  // Choosing the toolchain that is already in use must not lose the chip and clock picked above,
  // which the action and the build then print.
  await switchTo('Tiny Chips')
  await page.getByRole('button', { name: 'Erase' }).click()
  await page.getByText('erased t85 at 1 MHz').waitFor()
  expect(await build(page, 'Compile')).toBe('Compilation successful')
  expect(await verboseOutput(page)).toContain('building for t85 at 1 MHz')

  // Under another toolchain t85 does not count as a board, yet the Tiny Chips panel stays open
  // with its selectors.
  await switchTo('Arduino CLI')
  await page.getByText(tApp('status.noBoard')).waitFor()
  await page.getByRole('combobox', { name: 'Chip' }).waitFor()
})

test("what is chosen in another plugin's panel changes nothing of the project's board", async () => {
  const app = await testApp()
  const { page, home } = app
  await installPlugin(app, PLUGIN)
  const sketch = { 'Lamp.ino': 'void setup() {}\nvoid loop() {}\n' }
  // The cpu option at the end matters: the verbose output is searched for the whole string, so
  // losing the option on the way to the build would fail the test.
  const board = { 'project.yaml': 'default_fqbn: arduino:avr:nano:cpu=atmega328old\n' }
  await openProject(page, home.makeSketch('Lamp', { ...sketch, ...board }))
  await showPluginPanel(page, 'Tiny Chips')
  await pickDevice(page, 'Chip', 't85')
  await pickDevice(page, 'Clock', '1 MHz')
  await page.getByRole('button', { name: 'Erase' }).click()
  await page.getByText('erased t85 at 1 MHz').waitFor()
  await page.getByText('Arduino Nano', { exact: true }).waitFor()
  expect(await build(page, 'Compile')).toBe('Compilation successful')
  expect(await verboseOutput(page)).toContain('arduino:avr:nano:cpu=atmega328old')
})

test.runIf(findProgram('make') && findProgram('cc'))(
  "the toolchain of the author's guide makes a project, and a click on a mistake leads to it",
  async () => {
    const app = await testApp()
    const { page } = app
    const guide = readFileSync(join(appRoot, 'docs', 'writing-a-plugin.md'), 'utf8')
    // Takes the first json block after the heading. The m flag lets ^ match at the start of a
    // line, s lets the dot cross lines, and the lazy quantifiers stop at the nearest fence; a
    // renamed heading makes this line throw.
    await installPlugin(app, JSON.parse(/^## A toolchain\n.*?```json\n(.*?)```/ms.exec(guide)![1]!))
    await page.keyboard.press('ControlOrMeta+n')
    await page.getByRole('dialog').getByText('C program').click()
    await page.getByRole('button', { name: tApp('newProject.create'), exact: true }).click()
    await page.locator('.view-line').getByText('puts').waitFor()

    expect(await build(page, 'Compile'), 'a choice is missing, and its panel opens').toBe(
      tApp('compile.refused'),
    )
    expect(await page.getByText(tApp('status.noBoard')).count()).toBe(0)
    await pickDevice(page, 'Build for', '-O2')
    // The undeclared name starts at column 26, as the 25 characters of 'int spare(void) { return '
    // stand before it. The line typed is the sixth, which gives the 6:26 looked for below.
    await typeAtEnd(page, 'int spare(void) { return oops; }')
    expect(await build(page, 'Compile')).toBe('Compilation failed')
    expect(await verboseOutput(page)).toContain('cc -Wall -O2')
    await page.getByRole('tab', { name: tApp('panel.problems') }).click()
    await page.getByRole('button', { name: /^ERROR main.c:6:26/ }).click()
    await page.getByText('Ln 6, Col 26').waitFor()

    // The click has left the cursor in front of oops, so this selects 'oops; }', and the text
    // inserted next replaces it: the line ends up as 'int spare(void) { return 0; }'.
    await page.keyboard.press('Shift+End')
    await page.keyboard.insertText('0; }')
    expect(await build(page, 'Compile')).toBe('Compilation successful')

    await toolbarButton(page, 'Upload').click()
    await page.getByRole('tab', { name: tApp('panel.terminal'), selected: true }).waitFor()
    await page.getByRole('tab', { name: tApp('panel.output') }).click()
    expect(await verdict(page), 'the program may run for ever').toBe('Started in the terminal')
  },
)

test('its settings are checked and stored', async () => {
  const app = await testApp()
  const { page } = app
  await installPlugin(app, PLUGIN)
  await showPluginPanel(page, 'Tiny Chips')
  await page.getByRole('tab', { name: tApp('plugin.settings') }).click()
  const mirror = page.getByRole('textbox', { name: 'Mirrors' })
  const save = page.getByRole('button', { name: tApp('pluginSettings.save'), exact: true })

  // Enter adds the address to the list without storing it; the scheme is refused on saving.
  await mirror.fill('ftp://mirror.test')
  await page.keyboard.press('Enter')
  await page.getByText(tApp('pluginSettings.notSaved')).waitFor()
  await save.click()
  await page.getByText(tApp('pluginSettings.badAddress', 'en', { title: 'Mirrors' })).waitFor()
  await page.getByRole('button', { name: tApp('pluginSettings.remove') }).click()
  // What is typed counts without being added first.
  await mirror.fill('https://mirror.test')
  // Typed key by key, so the field passes through '0', '0.' and '0.0'; one that rewrote its text
  // as a number each time would lose the decimals.
  await page.getByRole('spinbutton', { name: 'Delay' }).pressSequentially('0.05')
  await save.click()
  await page.getByText(tApp('pluginSettings.saved'), { exact: true }).waitFor()
  // The message already on the page has to change its language too, not just later ones.
  await page.getByRole('button', { name: 'English', exact: true }).click()
  await page.getByText(tApp('pluginSettings.saved', 'zh-CN'), { exact: true }).waitFor()
  const stored = await page.evaluate(() => roreruzOZI.plugins.getSettings('tiny'))
  // Dotted keys are stored as nested objects: net.mirrors and net.delay both land under net, the
  // delay as a number.
  expect(stored).toEqual({ net: { mirrors: ['https://mirror.test'], delay: 0.05 } })
})

test('a toolchain that is switched off is switched on and bound with the Enter key alone', async () => {
  const { page, home } = await testApp()
  await page.evaluate(() => roreruzOZI.plugins.setActive('arduino-cli-toolchain', false))
  const project = home.makeProject('Blink')
  await openProject(page, project)
  const dialog = page.getByRole('dialog')
  // Two dialogs follow each other, first the one to enable the plugin and then the one to bind it.
  // Enter goes to the focused element, so each round waits until the focus has arrived; pressed
  // earlier, the key could be lost.
  for (const title of ['toolchainPrompt.enableTitle', 'toolchainPrompt.matchedTitle'] as const) {
    await dialog.getByText(tApp(title)).waitFor()
    await page.locator('[data-autofocus]:focus').waitFor()
    await page.keyboard.press('Enter')
  }
  await dialog.waitFor({ state: 'detached' })
  expect(readFileSync(join(project, '.pelorand.json'), 'utf8')).toContain('arduino-cli-toolchain')
})

test("a toolchain's installation is still shown when the user comes back to the panel", async () => {
  // A download from this machine is refused, so a proxy that never answers makes a public one last.
  const proxy = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void proxy.close())
  // The system picks the port because 0 was asked for, and address() gives it only once the server
  // listens.
  await once(proxy, 'listening')
  const app = await testApp({
    env: { https_proxy: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}` },
  })
  const { page } = app
  await installPlugin(app, {
    ...PLUGIN,
    detection: { validateFile: 'tiny-tool' },
    installer: { url: 'https://sdk.test/sdk.zip', unzip: true, fileName: 'sdk.zip', sha256: digestOf('') },
  })
  await showPluginPanel(page, 'Tiny Chips')
  await page.getByRole('button', { name: tApp('toolchain.install') }).click()
  // Going to the files takes the panel away while the installation is still under way; its state
  // must be found again on the return.
  await page.getByRole('tab', { name: tApp('sidebar.files') }).click()
  await showPluginPanel(page, 'Tiny Chips')
  await page.getByText(tApp('toolchain.resolving')).waitFor()
})

test('a list of devices that is still being fetched is not said to be empty', async () => {
  const app = await testApp()
  const { page } = app
  // tail follows a device that yields nothing and neither prints nor ends, so the list stays in
  // its loading state for as long as the test looks.
  const source = { transport: 'cli' as const, command: ['tail', '-f', '/dev/null'] }
  await installPlugin(app, {
    id: 'slow',
    devicePanel: { id: 'chips', selectors: [{ id: 'chip', title: 'Chip', source }] },
  })
  await showPluginPanel(page, 'slow')
  await page.getByRole('combobox', { name: 'Chip' }).click()
  await page.getByText(tApp('device.loading')).waitFor()
})
