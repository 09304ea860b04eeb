import { expect, test } from 'vitest'
import { keepLineEnds } from './keepLineEnds.ts'

test.each([
  ['a changed line', 'a\r\nb\r\nc\nd\n', 'a\nbX\nc\nd\n', 'a\r\nbX\r\nc\nd\n'],
  ['a new line', 'a\r\nb\nc\r\n', 'a\nb\nX\nc\n', 'a\r\nb\nX\nc\r\n'],
  ['a removed line', 'a\nb\r\nc\rd', 'a\r\nc\r\nd', 'a\nc\rd'],
  ['an empty line after a lone CR', 'a\rb', 'a\n\nb', 'a\n\nb'],
])('%s', (_what, original, edited, kept) => expect(keepLineEnds(original, edited)).toBe(kept))
