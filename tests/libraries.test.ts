/** Boards, libraries and platforms: what is installed or removed counts for the very next compile. */
import { mkdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { expect, test } from 'vitest'
import type { App } from './support/App.ts'
import { testApp } from './support/testApp.ts'

const compile = ({ page }: App, projectPath: string, fqbn: string) =>
  page.evaluate((params) => toolchainAPI.capability.run('compile', params), { projectPath, fqbn })

test('a library is found, installed in the chosen version, built with, and removed', async () => {
  const app = await testApp()
  const { page, home } = app
  const project = home.makeProject('Key', {
    'Key.ino': '#include <Debounce.h>\nvoid setup() {}\nvoid loop() {}\n',
  })
  const installed = async () =>
    (await page.evaluate(() => roreruzOZI.library.list())).map(
      (each) => `${each.name}@${each.installedVersion}`,
    )

  // Once through the daemon, once through the command line alone.
  for (const backend of ['start', 'stop'] as const) {
    await page.evaluate(([verb, id]) => roreruzOZI.backend[verb](id), [backend, ARDUINO_PLUGIN_ID] as const)
    const found = await page.evaluate(() => roreruzOZI.library.search('debounce'))
    expect(found).toMatchObject([{ name: 'Debounce', latestVersion: '1.1.0' }])
    const stages = await page.evaluate(async () => {
      const heard: string[] = []
      roreruzOZI.library.onInstallProgress(({ stage }) => heard.push(stage))
      await roreruzOZI.library.install('Debounce', '1.0.0')
      return heard
    })
    expect(stages.filter((stage) => stage === 'complete')).toHaveLength(1)
    expect(await installed()).toContain('Debounce@1.0.0')
    expect(await compile(app, project, 'arduino:avr:uno')).toMatchObject({ ok: true })

    await page.evaluate(() => roreruzOZI.library.uninstall('Debounce'))
    expect(await installed()).not.toContain('Debounce@1.0.0')
    expect(await compile(app, project, 'arduino:avr:uno')).toMatchObject({
      text: expect.stringContaining('No such file'),
    })
  }
  await expect(page.evaluate(() => roreruzOZI.library.uninstall('--help'))).rejects.toThrow(
    'Not a valid name',
  )
  const failure = await page.evaluate(
    () =>
      new Promise((resolve) => {
        roreruzOZI.library.onInstallProgress(({ stage, error }) => stage === 'error' && resolve(error))
        void roreruzOZI.library.install('Debounce', '9.9.9')
      }),
  )
  expect(failure).toMatch(/exit 1.*Debounce@9\.9\.9.*not found/)
})

test('while a library installs, the others are listed, and the next build has it', async () => {
  const app = await testApp()
  const { page, home } = app
  const names = () => page.evaluate(async () => (await roreruzOZI.library.list()).map(({ name }) => name))
  expect(await names()).toEqual([])
  const stalled = join(home.path, '.arduino15-stand-in/stalled')
  writeFileSync(stalled, '')
  const installs = page.evaluate(() =>
    Promise.all(['Debounce', 'MovingAverage'].map((name) => roreruzOZI.library.install(name))),
  )
  expect(await names()).toEqual([])
  rmSync(stalled)
  await installs
  expect(await names()).toEqual(['Debounce', 'MovingAverage'])
  const text = '#include <Debounce.h>\n#include <MovingAverage.h>\nvoid setup() {}\nvoid loop() {}\n'
  expect(await compile(app, home.makeProject('Key', { 'Key.ino': text }), 'arduino:avr:uno')).toMatchObject({
    ok: true,
  })
})

test('a sketch from the Arduino IDE builds with the libraries that it has there, but the installed ones come first', async () => {
  const app = await testApp()
  const { page, home } = app
  const sketch = '#include <Debounce.h>\n#include <Mine.h>\nvoid setup() {}\nvoid loop() {}\n'
  const file = (path: string, text: string) => {
    mkdirSync(dirname(join(home.path, path)), { recursive: true })
    writeFileSync(join(home.path, path), text)
  }
  file('Arduino/Motors/Sweep/Sweep.ino', sketch)
  file('Arduino/libraries/Mine/Mine.h', '')
  file('Arduino/libraries/Debounce/Debounce.h', '#error "the older one"\n')
  const project = join(home.path, 'Arduino/Motors/Sweep')
  expect(await compile(app, project, 'arduino:avr:uno')).toMatchObject({
    text: expect.stringContaining('the older one'),
  })
  await page.evaluate(() => roreruzOZI.library.install('Debounce'))
  expect(await compile(app, project, 'arduino:avr:uno')).toMatchObject({ ok: true })
})

test('an index of libraries that is days old is renewed when they are looked at', async () => {
  const { page, home } = await testApp()
  const index = join(home.path, '.arduino15-stand-in/library_index.json')
  // The CLI's first run makes its folder.
  await page.evaluate(() => roreruzOZI.library.list())
  writeFileSync(index, '{}')
  utimesSync(index, 1, 1)
  await page.evaluate(() => roreruzOZI.library.refresh())
  await expect.poll(() => statSync(index).mtimeMs).toBeGreaterThan(1000)
})

test('a compile installs its board’s platform; the board manager installs a chosen version', async () => {
  const app = await testApp()
  const { page, home } = app
  const boards = () => page.evaluate(() => toolchainAPI.devicePanel.listItems('board', 'bare'))
  const project = home.makeProject('Blink')
  expect(await boards()).toEqual({ ok: true, items: [] })
  expect(await compile(app, project, 'larkspan:avr:bare328')).toMatchObject({ ok: true })
  expect(await boards()).toMatchObject({ items: [{ value: 'larkspan:avr:bare328' }] })
  expect(await compile(app, project, 'arduino:samd:mkr1000')).toMatchObject({ ok: false })

  const unknown = page.evaluate(() => roreruzOZI.core.install('no:such'))
  await expect(unknown).rejects.toThrow(/arduino-cli failed: [^{]*no:such/)

  await page.evaluate(() => roreruzOZI.core.installWithProgress('larkspan:avr', '1.0.0'))
  expect(await page.evaluate(() => roreruzOZI.core.list())).toContainEqual(
    expect.objectContaining({ id: 'larkspan:avr', installed: '1.0.0', latest: '1.1.0' }),
  )
})

test('a failed board search offers nothing to choose, and with the plugin off nothing is asked or changed', async () => {
  const { page, home } = await testApp()
  expect(await page.evaluate(() => toolchainAPI.devicePanel.listItems('board', 'u'))).toMatchObject({
    ok: false,
  })
  expect(await page.evaluate(() => roreruzOZI.board.search('uno'))).not.toEqual([])

  await page.evaluate((id) => roreruzOZI.plugins.setActive(id, false), ARDUINO_PLUGIN_ID)
  expect(await page.evaluate(() => roreruzOZI.board.search('uno'))).toEqual([])
  const attach = page.evaluate((path) => roreruzOZI.board.attach(path, 'a:b:c'), home.makeProject('Blink'))
  await expect(attach).rejects.toThrow(tMain('toolchain.arduinoInactive'))
})
