import { expect, onTestFinished, test, vi } from 'vitest'
import { showToast, toastStore } from './showToast.ts'

test('each toast, of equal ones too, fades after three seconds and then goes', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const fadingAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return toastStore.getState().toasts.map((toast) => toast.fading)
  }
  showToast('same')
  expect(fadingAfter(1000)).toEqual([false])
  showToast('same')
  expect(fadingAfter(2000)).toEqual([true, false])
  expect(fadingAfter(300)).toEqual([false])
  expect(fadingAfter(1000)).toEqual([])
})
