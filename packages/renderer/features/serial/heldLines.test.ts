import { expect, test } from 'vitest'
import { drawNewer, drawOlder, drawOldest, type HeldLines, holdLines, pageBefore } from './heldLines.ts'

test.each([
  ['the newest 300 lines', 'x', 1050, 750],
  ['all that are left', 'x', 200, 50],
  ['only a few where the board ends no line', 'x'.repeat(64 * 1024), 1050, 1042],
])('a page holds %s', (_, line, end, from) => {
  expect(pageBefore({ lines: Array(1000).fill(line), oldest: 50 }, end)).toBe(from)
})

test('whoever leafs through a day, down or up, comes past each line and never has too many drawn', () => {
  const live = { lines: Array.from({ length: 9000 }, (_, n) => `${n}\n`), oldest: 50 }
  const newest = holdLines(live)
  const leaf = (begin: HeldLines, next: (held: HeldLines) => HeldLines | undefined) => {
    const seen = new Set<string>()
    for (let held: HeldLines | undefined = begin; held; held = next(held)) {
      const drawn = held.lines.slice(held.from - held.oldest, held.to - held.oldest)
      expect(drawn.length).toBeLessThanOrEqual(5000)
      for (const line of drawn) seen.add(line)
    }
    return seen.size
  }
  expect(leaf(drawOldest(newest), (held) => drawNewer(held, live))).toBe(9000)
  expect(leaf(newest, (held) => (held.from > held.oldest ? drawOlder(held) : undefined))).toBe(9000)
})
