/*
 * Checks, against a fake core, that the status store drops a backend that has stopped and is no
 * longer in the core's list.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { backendStatusStore, followBackends } from './backendStatusStore.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test('a backend no longer counts once its plugin is off or gone', async () => {
  const backend = { pluginId: 'p', backendId: 'default' }
  const states = () => backendStatusStore.getState().statuses.map(({ state }) => state)
  fakeCore.answer('backend:list', () => [{ ...backend, state: 'ready' }])
  onTestFinished(followBackends())
  await expect.poll(() => states()).toEqual(['ready'])

  // The list must be empty before the event goes out, because "stopped" makes the store ask for it
  // again.
  fakeCore.answer('backend:list', () => [])
  fakeCore.send('backend:onChanged', { ...backend, state: 'stopped' })
  await expect.poll(() => states()).toEqual([])
})
