/*
 * Feeds small handmade meshes to `parseStl`: two that must give three corners, and a table of
 * damaged ones, each with a part of the message it must throw.
 */
import { expect, test } from 'vitest'
import { parseStl } from './parseStl.ts'

/**
 * `claimed` is the facet count written in the header, `real` the number of facets there is room
 * for. Offset 96 is the first corner's x, after the 84 header bytes and a normal of 12.
 */
function binary(claimed: number, real: number, corner = 1) {
  const view = new DataView(new ArrayBuffer(84 + 50 * real))
  view.setUint32(80, claimed, true)
  if (real > 0) view.setFloat32(96, corner, true)
  return new Uint8Array(view.buffer)
}
/**
 * Padding to 100 bytes gets past the 84-byte header check. For "v 0 0 0" the count is then read
 * from four spaces, 538976288, far more than the file holds.
 */
const text = (words: string) => new TextEncoder().encode(words.padEnd(100))
const FACET = 'facet normal 0 0 1 outer loop vertex 0 0 0 vertex 1 0 0 vertex 0 1 0 endloop endfacet'

test('binary and text meshes are read', () => {
  for (const bytes of [binary(1, 1), text(`solid a\n${FACET}\nendsolid`)])
    expect(parseStl(bytes).getAttribute('position').count).toBe(3)
})

test.each([
  ['a false count', binary(50_000_000, 1), 'cut short'],
  ['another format', text('v 0 0 0'), 'cut short'],
  ['a text without its end', text(`solid a\n${FACET}`), 'cut short'],
  ['a text of beginnings only', text('solid facet '.repeat(500_000)), 'cut short'],
  [
    'a facet with two corners',
    text('solid a\nfacet vertex 0 0 0 vertex 1 0 0 endfacet endsolid'),
    'no sound facets',
  ],
  ['no facets', binary(0, 0), 'no sound facets'],
  ['a corner that is no number', binary(1, 1, Number.NaN), 'no sound facets'],
])('%s is refused', (_, bytes, reason) => expect(() => parseStl(bytes)).toThrow(reason))
