/** Finds the text that an edit means, though the model's copy differs in blanks, quotes or pasted line numbers. */

export interface Location {
  start: number
  /** Exclusive. */
  end: number
  /** The searched text's own characters between the two. */
  actual: string
  /** How many places fit by the same reading. */
  count: number
  /** The needle was found only without its line numbers. */
  wasNumbered: boolean
}

type Span = [start: number, end: number]

export const stripLineNumbers = (text: string): string => text.replace(/^[ \t]*\d+→/gm, '')

/** The first place by the strictest reading that finds one. */
export function fuzzyLocate(text: string, needle: string): Location | undefined {
  const spans = locateAll(text, needle)
  const wasNumbered = spans.length === 0 && stripLineNumbers(needle) !== needle
  const found = wasNumbered ? locateAll(text, stripLineNumbers(needle)) : spans
  if (!found[0]) return undefined
  const [start, end] = found[0]
  return { start, end, actual: text.slice(start, end), count: found.length, wasNumbered }
}

function locateAll(text: string, needle: string): Span[] {
  const core = needle.trim()
  if (!core) return []
  const exact = locateExactly(text, needle)
  if (exact.length > 0) return exact

  const [lead, trail] = [needle.slice(0, needle.indexOf(core)), needle.slice(needle.trimEnd().length)]
  const looserReadings = [
    () => locateExactly(text, core),
    () => (straighten(core) === core ? [] : locateExactly(straighten(text), straighten(core))),
    () => locateIgnoringBlanks(text, core),
  ]
  for (const locate of looserReadings) {
    const spans = locate()
      // Or "  i = 1\n" would be found in "phi = 10".
      .filter(([start, end]) => (!lead || isGap(text[start - 1])) && (!trail || isGap(text[end])))
      .map(([start, end]): Span => [widenBack(text, start, lead), widenOn(text, end, trail)])
    if (spans.length > 0) return spans
  }
  return []
}

function locateExactly(text: string, needle: string): Span[] {
  const spans: Span[] = []
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length)) {
    spans.push([at, at + needle.length])
  }
  return spans
}

function locateIgnoringBlanks(text: string, core: string): Span[] {
  const spans = locateExactly(text.replace(/\s+/g, ' '), core.replace(/\s+/g, ' '))
  if (spans.length === 0) return []
  const offsets = Array.from(text.matchAll(/\s+|\S/g), (match) => match.index)
  return spans.map(([start, end]) => [offsets[start]!, offsets[end - 1]! + 1])
}

/** Takes in the indentation, but no more line breaks than the needle has: the line above may be a comment. */
function widenBack(text: string, start: number, lead: string): number {
  if (!lead) return start
  let at = skipBlanks(text, start - 1, -1) + 1
  for (let breaks = countBreaks(lead); breaks > 0 && text[at - 1] === '\n'; breaks--) {
    at -= text[at - 2] === '\r' ? 2 : 1
    if (breaks > 1) at = skipBlanks(text, at - 1, -1) + 1
  }
  return at
}

function widenOn(text: string, end: number, trail: string): number {
  let at = end
  for (let breaks = countBreaks(trail); breaks > 0; breaks--) {
    const lineEnd = skipBlanks(text, at, 1)
    const lineFeed = text[lineEnd] === '\r' ? lineEnd + 1 : lineEnd
    if (text[lineFeed] !== '\n') return at
    at = lineFeed + 1
  }
  return isBlank(trail.at(-1)) ? skipBlanks(text, at, 1) : at
}

function skipBlanks(text: string, from: number, step: 1 | -1): number {
  let at = from
  while (isBlank(text[at])) at += step
  return at
}

const isBlank = (character?: string) => character === ' ' || character === '\t'
const isGap = (character = '') => character.trim() === ''
const countBreaks = (text: string) => text.split('\n').length - 1

/** One character for one, so that offsets stay true. */
const straighten = (text: string) => text.replace(/[“”]/g, '"').replace(/[‘’]/g, "'").replace(/[–—]/g, '-')
