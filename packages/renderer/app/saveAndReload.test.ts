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
