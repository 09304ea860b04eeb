import { expect, test, vi } from 'vitest'
import { confirmStore } from '../base/kit/askToConfirm.ts'
import { fakeCore } from '../base/testing/fakeBridge.ts'
import { turnStore } from '../features/chat/turn/turnStore.ts'
import { saveAndForceReload, saveAndReload } from './saveAndReload.ts'

vi.mock('../base/bridge.ts', () => import('../base/testing/fakeBridge.ts'))

test.each([saveAndReload, saveAndForceReload])(
  '%o stops a turn only when the user says so',
  async (reloadPage) => {
    fakeCore.reset()
    const reload = vi.fn()
    vi.stubGlobal('location', { reload })
    turnStore.setState({ running: { id: 'turn' } as never })
    for (const isConfirmed of [false, true]) {
      const reloading = reloadPage()
      await expect.poll(() => confirmStore.getState().open?.question).toContain('An agent')
      confirmStore.getState().open?.answer(isConfirmed)
      await reloading
      expect(reload).toHaveBeenCalledTimes(Number(isConfirmed))
    }
  },
)

test('what begins while the files are fetched past the cache is not lost unasked', async () => {
  fakeCore.reset()
  turnStore.setState({ running: undefined })
  const reload = vi.fn()
  vi.stubGlobal('location', { reload, origin: 'http://page' })
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ name: 'http://page/a.js' } as never])
  vi.stubGlobal('fetch', async () => turnStore.setState({ running: { id: 'turn' } as never }))
  const reloading = saveAndForceReload()
  await expect.poll(() => confirmStore.getState().open?.question).toContain('An agent')
  confirmStore.getState().open?.answer(false)
  await reloading
  expect(reload).not.toHaveBeenCalled()
})
