import { BufferGeometry, Float32BufferAttribute } from 'three'
import { STLLoader } from 'three/addons/loaders/STLLoader.js'

const HEADER_BYTES = 84
const FACET_BYTES = 50
const NUMBERS_PER_FACET = 9

/** A binary or a text STL. Throws for anything else, and for a mesh that has nothing to show. */
export function parseStl(bytes: Uint8Array<ArrayBuffer>): BufferGeometry {
  // The loader trusts a binary file's count of facets and would reserve gigabytes for a false one.
  const facets = bytes.length < HEADER_BYTES ? Infinity : new DataView(bytes.buffer).getUint32(80, true)
  const binaryLength = HEADER_BYTES + FACET_BYTES * facets
  // Some programs begin a binary file with "solid" too.
  const isText =
    binaryLength !== bytes.length && /^.{0,4}solid/s.test(String.fromCharCode(...bytes.subarray(0, 9)))
  if (!isText && binaryLength > bytes.length) throw new Error('The STL is cut short')

  const geometry = isText ? parseText(new TextDecoder().decode(bytes)) : new STLLoader().parse(bytes.buffer)
  const { array } = geometry.getAttribute('position')
  if (array.length === 0 || array.length % NUMBERS_PER_FACET !== 0 || !array.every(Number.isFinite))
    throw new Error('The STL has no sound facets')
  return geometry
}

/** In one pass. The loader searches the whole rest for each beginning that has no end, which freezes the page. */
function parseText(text: string): BufferGeometry {
  if (!text.includes('endsolid')) throw new Error('The STL is cut short')
  const corners = text.matchAll(/\svertex\s+([-+.\d]\S*)\s+(\S+)\s+(\S+)/g)
  const numbers = Array.from(corners, (corner) => corner.slice(1).map(Number)).flat()
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute(numbers, 3))
}
