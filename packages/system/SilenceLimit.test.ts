import { expect, onTestFinished, test, vi } from 'vitest'
import { SilenceLimit } from './SilenceLimit.ts'

test('work may take as long as it likes, while it gives signs of life', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  using limit = new SilenceLimit(1_000)
  for (let second = 0; second < 10; second++) {
    vi.advanceTimersByTime(999)
    limit.hear()
  }
  expect(limit.signal.aborted).toBe(false)
  vi.advanceTimersByTime(1_000)
  expect(limit.signal.aborted).toBe(true)
})
