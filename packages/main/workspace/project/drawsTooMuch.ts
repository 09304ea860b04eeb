/**
 * Whether an SVG picture would hold the window for ever. A few lines can be enough: each group draws the one before it
 * ten times. Chromium needs about 0.1 ms for an element that is drawn through such a reference, and 1 ms for a filter.
 */

const MAX_DRAWN = 30_000
/** A plot refers to its mark for every point, and is as large as it looks. */
const MAX_DRAWN_PER_ELEMENT = 5
/** It is drawn anew all the time. */
const MAX_DRAWN_MOVING = 3000
const MOVES = /@keyframes|<(?:\w+:)?animate/
const FILTERED = /\bfilter ?[:=]/
const FILTER_COST = 10
/** More would take too long to follow. */
const MAX_REFERENCES = 1_000_000

/** What holds no element, an end, or a beginning with its attributes. One without an end is passed over at once. */
const TAG =
  /<!--.*?(?:-->|$)|<!\[CDATA\[.*?(?:\]\]>|$)|<\?.*?(?:\?>|$)|<\/[^<>]*>|<[^\s/<>!?]+(?=[\s/<>!?])((?:"[^"<]*"|'[^'<]*'|[^"'<>])*?)(\/?)>/gs
const ID = /\sid\s*=\s*["']([^"']*)/
const CLASS = /\sclass\s*=\s*["']([^"']*)/
const LINK = /href ?= ?["'] ?#([^"' ]+)/g
/** A mask, a pattern, a clip and the like: as an attribute, in a style or in a style sheet. */
const STYLE = /(?<![\w-])([\w-]+) ?[:=] ?["']? ?url\( ?(?:["']|&quot;)? ?#([^"') &]+)/g
/** All that an element holds has these too. */
const INHERITED = /^(fill|stroke|marker)/
/** They stand at every point of a line. */
const AT_EACH_POINT = /^marker(-mid)?$/
const POINT = /[\d.]+/g
/** A colour that changes from place to place draws nothing. */
const GRADIENT = /^<(?:\w+:)?(?:stop|linearGradient|radialGradient)\b/
/** An entity that brings elements, or a reference or its target written with one or with an escape. */
const HIDES_REFERENCES =
  /<!ATTLIST|<!ENTITY[^"'<>]*["'][^"']*[<&]|\s(?:id|class|(?:xlink:)?href)\s*=\s*["'][^"'<:?]*&(?!amp;)|url\([^()]*(?:\\|&(?!quot;|amp;))|(?<![\w-])--[\w-]+ ?: ?url\(/

interface Reference {
  id: string
  isInherited: boolean
  isAtEachPoint: boolean
}

interface Element {
  children: Element[]
  references: Reference[]
  cost: number
  points: number
  /** With all that it draws; absent while it is being counted, so that a circle ends. */
  drawn?: number
}

export function drawsTooMuch(text: string): boolean {
  // Each pattern here takes time in proportion to the text, also where somebody has written a million blanks.
  const svg = text.replace(/\s+/g, ' ')
  const drawing = HIDES_REFERENCES.test(svg) ? undefined : readDrawing(svg)
  if (!drawing) return true
  const { root, byId, elements } = drawing
  const limit = MOVES.test(svg) ? MAX_DRAWN_MOVING : Math.max(MAX_DRAWN, elements * MAX_DRAWN_PER_ELEMENT)
  try {
    return count(root, byId) > limit
  } catch {
    return true // nested too deeply to be counted
  }
}

/** Nothing when there are too many references to follow. */
function readDrawing(
  svg: string,
): { root: Element; byId: Map<string, Element>; elements: number } | undefined {
  const root: Element = { children: [], references: [], cost: 0, points: 1 }
  const byId = new Map<string, Element>()
  const open = [root]
  const ofClass = referencesOfClasses(svg)
  let elements = 0
  let referred = 0
  for (const [tag, attributes, end] of svg.matchAll(TAG)) {
    if (tag.startsWith('</')) open.pop()
    if (attributes === undefined) continue
    elements++
    const parent = open.at(-1)
    const references = [
      ...(parent?.references.filter(({ isInherited }) => isInherited) ?? []),
      ...ownReferences(attributes, ofClass),
    ]
    referred += references.length
    if (referred > MAX_REFERENCES) return undefined
    const element: Element = {
      children: [],
      references,
      cost: GRADIENT.test(tag) ? 0 : FILTERED.test(attributes) ? FILTER_COST : 1,
      points: references.some(({ isAtEachPoint }) => isAtEachPoint)
        ? (attributes.match(POINT)?.length ?? 1)
        : 1,
    }
    parent?.children.push(element)
    const id = ID.exec(attributes)?.[1]
    if (id !== undefined && !byId.has(id)) byId.set(id, element)
    if (!end) open.push(element)
  }
  return { root, byId, elements }
}

function ownReferences(attributes: string, ofClass: Map<string, Reference[]>): Reference[] {
  const links = Array.from(attributes.matchAll(LINK), ([, id = '']) => ({
    id,
    isInherited: false,
    isAtEachPoint: false,
  }))
  const classes = new Set(CLASS.exec(attributes)?.[1]?.split(' '))
  return [...links, ...referencesIn(attributes), ...[...classes].flatMap((name) => ofClass.get(name) ?? [])]
}

const referencesIn = (style: string): Reference[] =>
  Array.from(style.matchAll(STYLE), ([, property = '', id = '']) => ({
    id,
    isInherited: INHERITED.test(property),
    isAtEachPoint: AT_EACH_POINT.test(property),
  }))

/** What the rules of style sheets refer to, by the name of the class that has it. */
function referencesOfClasses(svg: string): Map<string, Reference[]> {
  const found = new Map<string, Reference[]>()
  for (const rule of svg.split('}')) {
    const [selector = '', style = ''] = rule.split('{').slice(-2)
    const references = style.includes('url(') ? referencesIn(style) : []
    if (references.length === 0) continue
    const names = new Set(Array.from(selector.matchAll(/\.([\w-]+)/g), ([, name = '']) => name))
    for (const name of names) {
      const known = found.get(name) ?? []
      found.set(name, known)
      for (const reference of references) known.push(reference)
    }
  }
  return found
}

function count(element: Element, byId: Map<string, Element>): number {
  if (element.drawn !== undefined) return element.drawn
  element.drawn = 0
  let drawn = element.cost
  for (const child of element.children) drawn += count(child, byId)
  for (const { id, isAtEachPoint } of element.references) {
    const part = byId.get(id)
    if (part) drawn += count(part, byId) * (isAtEachPoint ? element.points : 1)
  }
  element.drawn = drawn
  return drawn
}
