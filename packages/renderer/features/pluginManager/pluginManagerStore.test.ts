/*
 * Runs the store's actions against a fake bridge to pin down how long `error` and `mistakes` last.
 */
import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import {
  followPlugins,
  installFromDisk,
  installFromMarket,
  pluginManagerStore,
  switchPlugin,
} from './pluginManagerStore.ts'

// Vitest hoists this above the imports, so the store already takes the fake when it loads.
vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test('an installation that fails while the view is closed says so when it is opened again', async () => {
  const answer = Promise.withResolvers<object>()
  fakeCore.answer('plugins:marketInstall', () => answer.promise)
  const leave = followPlugins()
  const installing = installFromMarket('probe')
  // Leaving clears the error while the request is still open, so the later failure is not wiped.
  leave()
  answer.resolve({ ok: false, error: 'no network' })
  await installing
  const leaveAgain = followPlugins()
  expect(pluginManagerStore.getState().error).toBe('no network')
  leaveAgain()
  expect(pluginManagerStore.getState().error).toBe('')
})

test('the mistakes in a plugin are still there once the question whether to enable it is answered', async () => {
  const plugin = { id: 'probe', mistakes: 'no view' }
  fakeCore.answer('dialog:pickDirectory', () => '/probe')
  fakeCore.answer('plugins:installFromPath', () => ({ ok: true, plugin }))
  fakeCore.answer('plugins:setActive', () => ({ ok: true }))
  await installFromDisk('folder')
  // Switching resets only `error`; through whileBusy it would also overwrite `mistakes`.
  await switchPlugin('probe', true)
  expect(pluginManagerStore.getState().mistakes).toBe('no view')
})
