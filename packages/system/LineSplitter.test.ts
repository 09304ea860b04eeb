import { expect, test } from 'vitest'
import { LineSplitter } from './LineSplitter.ts'

const cases: [what: string, text: string, lines: string[], keepEmptyLines?: boolean][] = [
  ['characters of several bytes', '编译\n完成', ['编译', '完成']],
  ['a progress bar that redraws itself', '10%\r55%\r\n\r\ndone\n', ['10%', '55%', 'done']],
  ['empty lines, when asked for', 'a\r\n\r\nb\rc\r', ['a', '', 'b\rc'], true],
]
for (const [what, text, expected, keepEmptyLines] of cases) {
  test(`${what}, cut at every byte`, () => {
    const lines: string[] = []
    const splitter = new LineSplitter((line) => lines.push(line), { keepEmptyLines })
    for (const byte of Buffer.from(text)) splitter.push(Uint8Array.of(byte))
    splitter.end()
    expect(lines).toEqual(expected)
  })
}

test('a line without end is passed on before it fills the memory', () => {
  const lines: string[] = []
  const splitter = new LineSplitter((line) => lines.push(line))
  for (let i = 0; i < 100; i++) splitter.push('x'.repeat(1024))
  expect(lines).toHaveLength(1)
})
