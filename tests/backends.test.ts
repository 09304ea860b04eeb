/** The build daemon and other plugins' backends: whatever happens to one, builds go on and nothing is left behind. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { isAlive } from '@larkspan/system/processes.ts'
import { expect, test } from 'vitest'
import type { App } from './support/App.ts'
import { installPlugin } from './support/installPlugin.ts'
import { testApp } from './support/testApp.ts'

const COMPILED = { ok: true, text: expect.stringMatching(/^COMPILE OK\./) }

/** A gRPC server that knows nothing of the Arduino service. */
const OTHER_SERVER = `
  import { Server, ServerCredentials } from '${import.meta.resolve('@grpc/grpc-js')}'
  new Server().bindAsync('127.0.0.1:' + process.argv.at(-1), ServerCredentials.createInsecure(), () => {})
`

function compile({ page, home }: App) {
  const params = { projectPath: home.makeProject('Blink'), fqbn: 'arduino:avr:uno' }
  return page.evaluate((params) => toolchainAPI.capability.run('compile', params), params)
}

async function pidWhenReady({ page }: App, pluginId: string): Promise<number> {
  const status = async () =>
    (await page.evaluate(() => roreruzOZI.backend.list())).find((each) => each.pluginId === pluginId)
  await expect.poll(status).toMatchObject({ state: 'ready' })
  return (await status())!.pid!
}

test('a compile waits for a daemon that is starting, and for one that was killed a moment ago', async () => {
  const app = await testApp()
  expect(await compile(app)).toMatchObject(COMPILED)
  for (let round = 0; round < 3; round++) {
    process.kill(await pidWhenReady(app, ARDUINO_PLUGIN_ID), 'SIGKILL')
    expect(await compile(app)).toMatchObject(COMPILED)
  }
})

test('a second plugin with a gRPC server neither disturbs the daemon nor is disturbed, and both end with the program', async () => {
  const app = await testApp()
  const daemon = await pidWhenReady(app, ARDUINO_PLUGIN_ID)
  const backend = { type: 'grpc' as const, command: '{nodeBin}', args: ['{pluginDir}/server.mjs'], port: 0 }
  await installPlugin(app, { id: 'other', backends: [backend] }, { 'server.mjs': OTHER_SERVER })
  await pidWhenReady(app, 'other')
  await app.page.getByRole('button', { name: '2/2' }).click()
  const settings = app.page.getByRole('dialog')
  await settings.getByRole('tab', { name: tApp('settings.section.plugins'), selected: true }).waitFor()
  await app.page.keyboard.press('Escape')
  expect(await compile(app)).toMatchObject(COMPILED)

  expect(await app.page.evaluate(() => roreruzOZI.backend.restart('other'))).toEqual({ ok: true })
  const other = await pidWhenReady(app, 'other')
  expect(await compile(app)).toMatchObject(COMPILED)
  expect(await pidWhenReady(app, ARDUINO_PLUGIN_ID)).toBe(daemon)

  process.kill(daemon, 'SIGKILL')
  expect(await compile(app)).toMatchObject(COMPILED)
  expect(await pidWhenReady(app, 'other')).toBe(other)

  const running = [other, await pidWhenReady(app, ARDUINO_PLUGIN_ID)]
  expect(await app.program.stop()).toBe(0)
  expect(running.filter(isAlive)).toEqual([])
  expect(readdirSync(join(app.home.dataFolder, 'backend-pids'))).toEqual([])
})

test('a daemon that a crash of the program left running is ended at the next start', async () => {
  const crashed = await testApp()
  const leftover = await pidWhenReady(crashed, ARDUINO_PLUGIN_ID)
  crashed.program.process.kill('SIGKILL')
  await crashed.program.ended

  const app = await testApp({ home: crashed.home })
  expect(await pidWhenReady(app, ARDUINO_PLUGIN_ID)).not.toBe(leftover)
  expect(isAlive(leftover)).toBe(false)
})
