import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { expect, onTestFinished, test } from 'vitest'
import { ensureBackend, listBackends, stopPluginBackends } from '../../backends/backendManager.ts'
import { cancelRetries } from '../../plugins/dependencies.ts'
import { addPlugin, freshProfile } from '../../plugins/testing/freshProfile.ts'
import { digestOf, serve } from '../../plugins/testing/packages.ts'
import { isDaemonConnected } from './ensureArduinoBackend.ts'

test('whoever needs the daemon waits while its program is being fetched', async () => {
  freshProfile()
  const url = `${await serve({ cli: '…' })}/cli`
  addPlugin(ARDUINO_PLUGIN_ID, {
    backends: [{ type: 'grpc', command: 'larkspan-missing-cli', port: 0 }],
    dependencies: [{ name: 'larkspan-missing-cli', url, sha256: digestOf('') }],
  })
  onTestFinished(async () => {
    await cancelRetries()
    await stopPluginBackends(ARDUINO_PLUGIN_ID)
  })
  void ensureBackend(ARDUINO_PLUGIN_ID)
  await expect.poll(() => listBackends()[0]?.state).toBe('downloading')

  const stop = new AbortController()
  const answer = isDaemonConnected(stop.signal)
  const firstToCome = Promise.race([answer, new Promise((resolve) => setImmediate(resolve, 'still waiting'))])
  expect(await firstToCome).toBe('still waiting')
  stop.abort()
  expect(await answer).toBe(false)
})
