import type { BufferGeometry } from 'three'
import { STLLoader } from 'three/addons/loaders/STLLoader.js'

const HEADER_BYTES = 84
const FACET_BYTES = 50

/** A binary or a text STL. Throws for anything else, and for a mesh that has nothing to show. */
export function parseStl(bytes: Uint8Array<ArrayBuffer>): BufferGeometry {
  // The loader trusts a binary file's count of facets and would reserve gigabytes for a false one.
  const facets = bytes.length < HEADER_BYTES ? Infinity : new DataView(bytes.buffer).getUint32(80, true)
  const isText = /^.{0,4}solid/s.test(String.fromCharCode(...bytes.subarray(0, 9)))
  if (!isText && HEADER_BYTES + FACET_BYTES * facets > bytes.length) throw new Error('The STL is cut short')

  const geometry = new STLLoader().parse(bytes.buffer)
  const { array } = geometry.getAttribute('position')
  if (array.length === 0 || !array.every(Number.isFinite)) throw new Error('The STL has no sound facets')
  return geometry
}
