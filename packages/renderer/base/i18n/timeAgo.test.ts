import { expect, test, vi } from 'vitest'
import { formatDateTime } from './formatDateTime.ts'
import { lookups } from './text.ts'
import { timeAgo } from './timeAgo.ts'

vi.mock('../bridge.ts', () => import('../testing/fakeBridge.ts'))

const then = new Date(2026, 2, 9).getTime()
const HOUR = 60

test.each([
  [-0.5, 'just now'], // a clock that the page reads only now and then
  [0.99, 'just now'],
  [59, '59 min ago'],
  [HOUR, '1 h ago'],
  [47 * HOUR, 'yesterday'],
  [48 * HOUR, '2 days ago'],
  [7 * 24 * HOUR, formatDateTime(then)],
])('after %d minutes it was %s', (minutes, text) => {
  expect(timeAgo(then, then + minutes * 60_000, lookups.en)).toBe(text)
})
