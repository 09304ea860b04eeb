import { expect, test } from 'vitest'
import { cutText, cutTextFromEnd } from './cutText.ts'

test('a cut never leaves half of an emoji', () => {
  expect(cutText('ab😀cd', 3)).toBe('ab')
  expect(cutText('ab😀cd', 4)).toBe('ab😀')
  expect(cutTextFromEnd('ab😀cd', 3)).toBe('cd')
  expect(cutTextFromEnd('ab😀cd', 4)).toBe('😀cd')
  expect(cutText('ab', 2)).toBe('ab')
})
