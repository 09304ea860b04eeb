import { expect, test } from 'vitest'
import { OutputEnds } from './OutputEnds.ts'

const linesOf = (text: string) => text.split('\n').slice(0, -1)
const numbers = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, n) => `${from + n}\n`).join('')

test.each([1_000, 3_000_000])(
  'of a build that prints without end both ends are shown, in pieces of %i lines',
  (step) => {
    const ends = new OutputEnds()
    let shown = ''
    for (let n = 0; n < 3_000_000; n += step) shown += ends.take(numbers(n, n + step))
    const first = linesOf(shown)
    const [notice = '', ...last] = linesOf(ends.takeLast())
    expect([first[0], first.length > 1_000_000, last.length > 10_000]).toEqual(['0', true, true])
    expect([Number(first.at(-1)), Number(last[0]), last.at(-1)]).toEqual([
      first.length - 1,
      3e6 - last.length,
      '2999999',
    ])
    expect(notice).toContain(String(3_000_000 - first.length - last.length))
  },
)

test('of one that ends in time everything is', () => {
  const ends = new OutputEnds()
  expect([ends.take('a\nb\n'), ends.takeLast()]).toEqual(['a\nb\n', ''])
})
