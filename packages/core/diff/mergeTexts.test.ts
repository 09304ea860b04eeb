import { expect, test } from 'vitest'
import { mergeTexts } from './mergeTexts.ts'

const lines = (letters: string) => [...letters].map((letter) => `${letter}\n`).join('')

/** Base, mine, theirs; then the merged text, or the lines of theirs that touch. */
const cases: [what: string, base: string, mine: string, theirs: string, merged: string | string[]][] = [
  ['lines with one between them', lines('abcde'), lines('aBcde'), lines('abcDe'), lines('aBcDe')],
  ['lines above and below', lines('abc'), lines('xabc'), lines('abcy'), lines('xabcy')],
  ['a line in a block that stayed', lines('abcde'), lines('abxcde'), lines('de'), ['1-1']],
  ['neighbours', lines('abcd'), lines('aBcd'), lines('abCd'), ['2-3']],
  ['two lines at one place', lines('ab'), lines('axb'), lines('ayb'), ['2-2']],
  ['each place that touches', lines('abcde'), lines('ABcDe'), lines('1bc2e'), ['1-2', '4-4']],
  ['the same change on both sides', lines('ab'), lines('axb'), lines('axbc'), lines('axbc')],
  ['an #include that both have added', 'a\n', '#i\na\n', '#i\na\nb\n', '#i\na\nb\n'],
  ['a text that was deleted on one side only', lines('ab'), '', lines('ab'), ''],
  ['a text that was deleted and changed', lines('ab'), lines('aB'), '', ['1-1']],
  ['two texts from nothing', '', 'a', 'b', ['1-1']],
  ['line ends, which never touch', 'a\nb\nc\n', 'a\nb\nC\n', 'a\r\nb\r\nc\r\n', 'a\r\nb\r\nC\r\n'],
  ['line ends, each as in the file', 'a\nb\r\nc\nd', 'a\nB\nx\nc\nd', 'a\nb\r\nc\nD', 'a\nB\r\nx\nc\nD'],
  ['a last line that was ended', 'a\nb\nc', 'a\nb\nc\n', 'A\nb\nc', 'A\nb\nc\n'],
  ['a last line that was ended, and one below it', 'a\nb', 'a\nb\nc', 'a\nb\n', 'a\nb\nc\n'],
]
test.each(cases)('merges %s', (_what, base, mine, theirs, merged) => {
  const result = mergeTexts(base, mine, theirs)
  expect(result.ok ? result.text : result.touching.map(({ first, last }) => `${first}-${last}`)).toEqual(
    merged,
  )
})
