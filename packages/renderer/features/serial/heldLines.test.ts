import { expect, test } from 'vitest'
import { pageBefore } from './heldLines.ts'

test.each([
  ['the newest 300 lines', 'x', 1050, 750],
  ['all that are left', 'x', 200, 50],
  ['only a few where the board ends no line', 'x'.repeat(64 * 1024), 1050, 1042],
])('a page holds %s', (_, line, end, from) => {
  expect(pageBefore({ lines: Array(1000).fill(line), oldest: 50 }, end)).toBe(from)
})
