import { expect, onTestFinished, test, vi } from 'vitest'
import { AICache } from './AICache.ts'

test('a question asked twice at once is computed once, and a failure is not kept', async () => {
  const cache = new AICache()
  const compute = vi
    .fn<() => Promise<string>>()
    .mockRejectedValueOnce(new Error('busy'))
    .mockResolvedValue('')
  const ask = () => cache.getOrCompute('key', 60_000, compute).catch(() => 'failed')
  expect(await Promise.all([ask(), ask()])).toEqual(['failed', 'failed'])
  expect([...(await Promise.all([ask(), ask()])), await ask()]).toEqual(['', '', ''])
  expect(compute).toHaveBeenCalledTimes(2)
})

test('the entry that was used least recently makes room, and entries expire', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const cache = new AICache(2)
  cache.set('a', 1, 100)
  cache.set('b', 2, 100)
  cache.get('a')
  cache.set('c', 3, 200)
  vi.advanceTimersByTime(100)
  expect(['a', 'b', 'c'].map((key) => cache.get(key))).toEqual([1, undefined, 3])
  vi.advanceTimersByTime(1)
  expect(['a', 'c'].map((key) => cache.get(key))).toEqual([undefined, 3])
})

test('a completion depends on the code near the cursor, on both sides', () => {
  const cache = new AICache()
  const near = 'x'.repeat(2000)
  expect(cache.completionKey(`a${near}`, ';')).toBe(cache.completionKey(`b${near}`, ';'))
  expect(cache.completionKey(near, ';')).not.toBe(cache.completionKey(near, ')'))
})
