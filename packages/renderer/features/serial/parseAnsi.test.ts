import { expect, test } from 'vitest'
import { parseAnsi } from './parseAnsi.ts'

test.each([
  ['a \x1b[1;31mb\x1b[0m c', ['a ', 'b:bold:var(--danger)', ' c']],
  ['\x1b[1m\x1b[32ma\x1b[22mb\x1b[mc', ['a:bold:var(--success)', 'b:var(--success)', 'c']],
  ['\x1b[4;99ma\x1b[2Kb', ['a\x1b[2Kb']],
])('%j', (line, expected) => {
  const shown = parseAnsi(line).map(({ text, bold, color }) =>
    [text, bold && 'bold', color].filter(Boolean).join(':'),
  )
  expect(shown).toEqual(expected)
})
