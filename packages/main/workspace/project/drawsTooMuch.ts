/**
 * Whether an SVG picture would hold the window for ever. A few lines can be enough: each group draws the one before it
 * ten times. Chromium needs about 0.1 ms for an element that is drawn through such a reference.
 */

const MAX_DRAWN = 30_000
/** A plot refers to its mark for every point, and is as large as it looks. */
const MAX_DRAWN_PER_ELEMENT = 5

/** What holds no element, an end, or a beginning with its attributes. One without an end is passed over at once. */
const TAG =
  /<!--.*?(?:-->|$)|<!\[CDATA\[.*?(?:\]\]>|$)|<\?.*?(?:\?>|$)|<\/[^<>]*>|<[^\s/<>!?]+((?:"[^"<]*"|'[^'<]*'|[^"'<>])*?)(\/?)>/gs
const ID = /\sid\s*=\s*["']([^"']*)/
const REFERENCE = /(?:href\s*=\s*["']\s*|\smask\s*=\s*["']\s*url\()#([^"')\s]+)/g
/** An entity that brings elements, or a reference or its target written with one. */
const HIDES_REFERENCES =
  /<!ATTLIST|<!ENTITY[^"'<>]*["'][^"']*[<&]|\s(?:id|(?:xlink:)?href)\s*=\s*["'][^"'<:?]*&(?!amp;)/

interface Element {
  children: Element[]
  references: string[]
  /** With all that it draws; absent while it is being counted, so that a circle ends. */
  drawn?: number
}

export function drawsTooMuch(svg: string): boolean {
  if (HIDES_REFERENCES.test(svg)) return true
  const root: Element = { children: [], references: [] }
  const byId = new Map<string, Element>()
  const open = [root]
  let elements = 0
  for (const [tag, attributes, end] of svg.matchAll(TAG)) {
    if (tag.startsWith('</')) open.pop()
    if (attributes === undefined) continue
    elements++
    const references = Array.from(attributes.matchAll(REFERENCE), ([, id = '']) => id)
    const element: Element = { children: [], references }
    open.at(-1)?.children.push(element)
    const id = ID.exec(attributes)?.[1]
    if (id !== undefined && !byId.has(id)) byId.set(id, element)
    if (!end) open.push(element)
  }
  return count(root, byId) > Math.max(MAX_DRAWN, elements * MAX_DRAWN_PER_ELEMENT)
}

function count(element: Element, byId: Map<string, Element>): number {
  if (element.drawn !== undefined) return element.drawn
  element.drawn = 0
  const referred = element.references.flatMap((id) => byId.get(id) ?? [])
  let drawn = 1
  for (const part of [...element.children, ...referred]) drawn += count(part, byId)
  element.drawn = drawn
  return drawn
}
