import { ARDUINO_PLUGIN_ID, type PluginDependency } from '@larkspan/core/types/plugin.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ensureBackend, forgetPluginBackends, listBackends } from '../../backends/backendManager.ts'
import { cancelRetries } from '../../plugins/dependencies.ts'
import { addPlugin, freshProfile } from '../../plugins/testing/freshProfile.ts'
import { digestOf, serve } from '../../plugins/testing/packages.ts'
import { ensureArduinoBackend, isDaemonConnected } from './ensureArduinoBackend.ts'

// The servers of these tests are on this machine.
vi.mock('../../plugins/requirePublicAddress.ts')

const MISSING = 'larkspan-missing-cli'

function addToolchain(dependency: Partial<PluginDependency>) {
  freshProfile()
  addPlugin(ARDUINO_PLUGIN_ID, {
    backends: [{ type: 'grpc', command: MISSING, port: 0 }],
    dependencies: [{ name: MISSING, ...dependency }],
  })
  onTestFinished(async () => {
    await cancelRetries()
    await forgetPluginBackends(ARDUINO_PLUGIN_ID)
  })
}

test('a build hears why the daemon did not start', async () => {
  addToolchain({ path: 'nowhere' })
  expect(await ensureArduinoBackend(new AbortController().signal)).toEqual({
    ok: false,
    error: expect.stringMatching(/未就绪.*\n依赖下载失败/),
  })
})

test('whoever needs the daemon waits while its program is being fetched', async () => {
  addToolchain({ url: `${await serve({ cli: '…' })}/cli`, sha256: digestOf('') })
  void ensureBackend(ARDUINO_PLUGIN_ID)
  await expect.poll(() => listBackends()[0]?.state).toBe('downloading')

  const stop = new AbortController()
  const answer = isDaemonConnected(stop.signal)
  const firstToCome = Promise.race([answer, new Promise((resolve) => setImmediate(resolve, 'still waiting'))])
  expect(await firstToCome).toBe('still waiting')
  stop.abort()
  expect(await answer).toBe(false)
})
