import { expect, onTestFinished, test, vi } from 'vitest'
import { SilenceLimit } from './SilenceLimit.ts'

test('work that has begun may take as long as it likes, while it gives signs of life', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  using unheard = new SilenceLimit(100, 1_000)
  using limit = new SilenceLimit(100, 1_000)
  vi.advanceTimersByTime(99)
  limit.hear()
  for (let second = 0; second < 10; second++) {
    vi.advanceTimersByTime(999)
    limit.hear()
  }
  expect([limit.signal.aborted, unheard.signal.aborted]).toEqual([false, true])
  vi.advanceTimersByTime(1_000)
  expect(limit.signal.aborted).toBe(true)
})
