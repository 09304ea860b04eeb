/*
 * Checks how setting and following preferences keep the page's store in step with a core process
 * played by `fakeCore`. The reset before each test clears that fake's handlers and requests but
 * not the store, so values set by one test are still there in the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeCore } from '../testing/fakeBridge.ts'
import { followPreferences, preferences, setPreference } from './preferences.ts'

vi.mock('../bridge.ts', () => import('../testing/fakeBridge.ts'))
beforeEach(fakeCore.reset)

test('a preference shows at once and is stored; one that is refused is taken back', async () => {
  fakeCore.answer('config:set', ({ key }) => (key === 'theme' ? { ok: true } : { ok: false, error: 'no' }))
  const answers = [setPreference('theme', 'dark'), setPreference('terminalShell', 'rm')]
  // Read before anything is awaited: both values show although no answer has been taken in yet.
  expect(preferences.getState()).toMatchObject({ theme: 'dark', terminalShell: 'rm' })
  expect(await Promise.all(answers)).toEqual([{ ok: true }, { ok: false, error: 'no' }])
  expect(preferences.getState()).toMatchObject({ theme: 'dark', terminalShell: '' })
  expect(fakeCore.requests[0]?.input).toEqual({ key: 'theme', value: 'dark' })
})

test('a core process that is out of reach does not keep a change from showing', async () => {
  fakeCore.answer('config:set', () => Promise.reject(new Error('gone')))
  expect(await setPreference('editorTabSize', 8)).toEqual({ ok: false, error: 'gone' })
  // A rejected request, unlike a refusal, leaves the new value in place.
  expect(preferences.getState().editorTabSize).toBe(8)
})

test('what the core process changes by itself is read again', async () => {
  fakeCore.answer('config:get', () => true)
  const stop = followPreferences()
  // The event carries just the key, so the value has to come from the `config:get` handler.
  fakeCore.send('config:changed', { key: 'mcpEnabled' })
  await expect.poll(() => preferences.getState().mcpEnabled).toBe(true)
  stop()
})
