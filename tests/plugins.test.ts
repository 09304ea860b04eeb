/*
 * Drives the running program through its page, by keys and by the API that the page exposes, and
 * checks the outcome in the page, in files on disk and in the daemon's process id. Each test
 * starts a program of its own; one hands its home on to a second start to see what lasts. The
 * daemon gets ready in the background, and its id is undefined until then, so the tests about a
 * start or a restart poll for it.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { testApp } from './support/testApp.ts'
import { choose } from './support/userActions.ts'

/** The process id of the Arduino daemon, while it is ready. */
const daemonPid = (page: Page) =>
  page.evaluate(async () => (await roreruzOZI.backend.list()).find(({ state }) => state === 'ready')?.pid)

test('the very first New Project is an Arduino project, bound to the plugin that came with the program', async () => {
  const { page, home, pageErrors } = await testApp()
  await page.keyboard.press('ControlOrMeta+n')
  await page.getByRole('dialog').getByText('MySketch.ino').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.monaco-editor').getByText(tApp('sim.serial')).waitFor()

  const project = join(home.workspace, 'MySketch')
  expect(await page.evaluate((path) => toolchainAPI.toolchain.resolve(path), project)).toMatchObject({
    toolchain: { pluginId: ARDUINO_PLUGIN_ID, source: 'descriptor' },
  })
  await expect.poll(() => daemonPid(page)).toBeDefined()
  expect(pageErrors).toEqual([])
})

test('the shipped plugin, once uninstalled, does not come back at the next start', async () => {
  const { page, home, program } = await testApp()
  expect(await page.evaluate((id) => roreruzOZI.plugins.uninstall(id), ARDUINO_PLUGIN_ID)).toEqual({
    ok: true,
  })
  await program.stop()

  const next = await testApp({ home })
  // toMatchObject also compares the length of arrays, so this list proves that the Arduino plugin
  // is gone.
  expect(await next.page.evaluate(() => roreruzOZI.plugins.list())).toMatchObject([{ id: 'dev' }])
})

test('libraries follow the workspace, whatever its name; saving the same one again leaves the daemon alone', async () => {
  const { page, home } = await testApp()
  // The space and the '#' are the point of this name: unquoted in YAML they would begin a comment
  // and cut the path short.
  const workspace = join(home.workspace, 'My #1 boards')
  const setWorkspace = () => page.evaluate((path) => roreruzOZI.config.setWorkspace(path), workspace)
  await setWorkspace()
  await page.evaluate(() => roreruzOZI.library.install('Servo'))
  expect(existsSync(join(workspace, 'libraries', 'Servo'))).toBe(true)

  const pid = await daemonPid(page)
  await setWorkspace()
  expect(await daemonPid(page)).toBe(pid)
})

test("a board index in the plugin's settings reaches a restarted daemon", async () => {
  const { page, home } = await testApp()
  // Without this wait the id could still be undefined, and the first start of the daemon would
  // pass for a restart.
  await expect.poll(() => daemonPid(page)).toBeDefined()
  const before = await daemonPid(page)
  const patch = { environment: { arduino: { additionalUrls: ['http://127.0.0.1:9/index.json'] } } }
  await page.evaluate(({ id, patch }) => roreruzOZI.plugins.setSettings(id, patch), {
    id: ARDUINO_PLUGIN_ID,
    patch,
  })

  expect(readFileSync(join(home.dataFolder, 'arduino-cli.yaml'), 'utf8')).toContain(
    '- http://127.0.0.1:9/index.json',
  )
  // False only when a daemon is ready under a new id; the old one, or none while it restarts,
  // keeps the poll going.
  await expect.poll(async () => [before, undefined].includes(await daemonPid(page))).toBe(false)
})

test('a plugin from a chosen folder makes projects of its own type, and is told where its toolchain is', async () => {
  const { page, home } = await testApp()
  const manifest = {
    id: 'sdk',
    name: 'SDK',
    version: '1',
    detection: { validateFile: 'sdk.py' },
    projectTypes: [{ id: 'sdk-app', scaffold: [{ file: 'src/{name}.c', content: '// {name} {pluginDir}' }] }],
  }
  const source = home.makeProject('package', { 'plugin.json': JSON.stringify(manifest) })
  // Not awaited yet: the call stays open until a folder is picked, which the next step does.
  const installed = page.evaluate(async () =>
    roreruzOZI.plugins.installFromPath((await roreruzOZI.config.pickDirectory())!),
  )
  await choose(page, source)
  expect(await installed).toMatchObject({ ok: true, plugin: { active: false } })

  const project = await page.evaluate(
    (parent) => roreruzOZI.project.new('App', parent, 'sdk-app'),
    home.workspace,
  )
  expect(project.projectType).toBe('sdk-app')
  // {name} is filled in both the file's path and its content, and {pluginDir} is the installed
  // copy in the data folder, not the folder it came from.
  expect(readFileSync(join(project.path, 'src/App.c'), 'utf8')).toBe(
    `// App ${join(home.dataFolder, 'plugins/sdk')}`,
  )

  // Not detected until setPath names a folder that holds sdk.py, the file asked for by
  // validateFile.
  expect(await page.evaluate(() => toolchainAPI.toolchain.status('sdk'))).toMatchObject({ detected: false })
  const path = home.makeProject('toolchain', { 'sdk.py': '' })
  await page.evaluate((path) => toolchainAPI.toolchain.setPath('sdk', path), path)
  expect(await page.evaluate(() => toolchainAPI.toolchain.status('sdk'))).toMatchObject({
    active: { path, source: 'manual' },
  })
})
