/** Finds the text that an edit means, though the model's copy differs in blanks, quotes or pasted line numbers. */

export interface Location {
  start: number
  /** Exclusive. */
  end: number
  /** The searched text's own characters between the two. */
  actual: string
}

const LINE_NUMBER = /^[ \t]*\d+→/gm

/** The first place by the strictest reading that finds one. */
export function fuzzyLocate(text: string, needle: string): Location | undefined {
  if (!needle.trim()) return undefined
  const found =
    locateExactly(text, needle) ??
    locateExactly(text, needle.trimEnd()) ??
    locateExactly(text, needle.trim()) ??
    (straighten(needle) === needle ? undefined : locateExactly(straighten(text), straighten(needle))) ??
    locateIgnoringBlanks(text, needle)
  if (found) return { ...found, actual: text.slice(found.start, found.end) }
  const unnumbered = needle.replace(LINE_NUMBER, '')
  return unnumbered === needle ? undefined : fuzzyLocate(text, unnumbered)
}

function locateExactly(text: string, needle: string) {
  const start = text.indexOf(needle)
  return start < 0 ? undefined : { start, end: start + needle.length }
}

function locateIgnoringBlanks(text: string, needle: string) {
  const found = locateExactly(text.replace(/\s+/g, ' '), needle.replace(/\s+/g, ' '))
  if (!found) return undefined
  const offsets = Array.from(text.matchAll(/\s+|\S/g), (match) => match.index)
  return { start: offsets[found.start]!, end: offsets[found.end - 1]! + 1 }
}

/** One character for one, so that offsets stay true. */
const straighten = (text: string) => text.replace(/[“”]/g, '"').replace(/[‘’]/g, "'").replace(/[–—]/g, '-')
