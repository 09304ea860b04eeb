import { expect, test } from 'vitest'
import { highlightLines } from './highlightLines.ts'

test('a comment keeps its colour on each of its lines, and markup in it stays text', () => {
  const comment = (text: string) => `<span class="hljs-comment">${text}</span>`
  expect(highlightLines('/* a\n<span>\n*/\n', 'cpp')).toEqual([
    comment('/* a'),
    comment('&lt;span&gt;'),
    comment('*/'),
    '',
  ])
})

test('code whose characters turn its order is shown as it will run', () => {
  expect(highlightLines('a \u202eb', 'text')).toEqual(['a \\u202eb'])
})
