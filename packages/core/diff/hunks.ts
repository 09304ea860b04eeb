/**
 * Runs of changed lines, and carrying them over to a third text by their content. A hunk is changed only where its
 * lines and their context stand exactly once; anywhere else it is skipped, never guessed.
 */
import { fnv1a } from '../text/fnv1a.ts'
import { normalizeNewlines } from '../text/normalizeNewlines.ts'
import { areTooLong, diffLines } from './diffLines.ts'

/** With fewer lines of context more hunks are ambiguous; with more, a line typed nearby hides the hunk. */
const HUNK_CTX = 3

export interface HunkBlock {
  ctxBefore: string[]
  /** The removed lines. */
  locateLines: string[]
  /** The added lines. */
  replaceLines: string[]
  ctxAfter: string[]
}

interface PlacedHunk extends HunkBlock {
  /** The number, from 1, of the first line of the change on each side. */
  beforeStart: number
  afterStart: number
}

export interface ReviewHunk extends PlacedHunk {
  /** Holds only for the path and the two texts from which it was built. */
  id: string
  kind: 'add' | 'del' | 'modify'
}

export interface SkippedHunk {
  id: string
  /** A key of the core process's texts. */
  reason: 'hunk.noContext' | 'hunk.notLocated'
}

/** With nothing applied, `next` is the very text that was given. */
interface Rewritten<Skipped> {
  next: string
  applied: number
  skipped: Skipped
}

/** None does not mean "equal": a side may be too long, or only the line ends may differ. */
export function changedHunks(locateSide: string, replaceSide: string): PlacedHunk[] {
  const [before, after] = [linesOf(locateSide), linesOf(replaceSide)]
  if (areTooLong(before, after)) return []
  const hunks: PlacedHunk[] = []
  let unchanged: string[] = []
  let [beforeStart, afterStart] = [1, 1]
  for (const { type, text } of diffLines(before, after)) {
    if (type === 'ctx') {
      if (unchanged.push(text) <= HUNK_CTX) hunks.at(-1)?.ctxAfter.push(text)
    } else {
      if (unchanged.length > 0 || hunks.length === 0) {
        const ctxBefore = unchanged.slice(-HUNK_CTX)
        hunks.push({ beforeStart, afterStart, ctxBefore, locateLines: [], replaceLines: [], ctxAfter: [] })
        unchanged = []
      }
      hunks.at(-1)?.[type === 'del' ? 'locateLines' : 'replaceLines'].push(text)
    }
    if (type !== 'add') beforeStart++
    if (type !== 'del') afterStart++
  }
  return hunks
}

export function buildHunks(path: string, before: string, after: string): ReviewHunk[] {
  return changedHunks(before, after).map((hunk, index) => ({
    ...hunk,
    id: `${index}:${fingerprint(path, hunk)}`,
    kind: hunk.locateLines.length === 0 ? 'add' : hunk.replaceLines.length === 0 ? 'del' : 'modify',
  }))
}

/** Null when a side is no text, or when the two differ in a way that cannot be counted. */
export function hunkStat(before: unknown, after: unknown): { added: number; removed: number } | null {
  if (typeof before !== 'string' || typeof after !== 'string') return null
  const hunks = changedHunks(before, after)
  if (hunks.length === 0 && before !== after) return null
  return {
    added: hunks.flatMap(({ replaceLines }) => replaceLines).length,
    removed: hunks.flatMap(({ locateLines }) => locateLines).length,
  }
}

/** Makes in `current` the changes that lead from `locateSide` to `replaceSide`. */
export function revertChangedHunks(
  locateSide: string,
  replaceSide: string,
  current: string,
): Rewritten<number> {
  const hunks = changedHunks(locateSide, replaceSide)
  const rewritten = rewrite(current, hunks, (lines, hunk) =>
    swap(lines, hunk, hunk.locateLines, hunk.replaceLines),
  )
  return { ...rewritten, skipped: rewritten.skipped.length }
}

/** Takes back, in `current`, every hunk from `before` to `after` that is not to be kept. */
export function applyHunkSelection(
  path: string,
  before: string,
  after: string,
  keepIds: ReadonlySet<string>,
  current: string,
): Rewritten<SkippedHunk[]> {
  const rejected = buildHunks(path, before, after).filter(({ id }) => !keepIds.has(id))
  const rewritten = rewrite(current, rejected, (lines, hunk) => {
    // A file that was emptied has nothing to be found by, and is filled again only while it is still empty.
    if (after === '' && current === '') return lines.push(...hunk.locateLines) > 0
    return swap(lines, hunk, hunk.replaceLines, hunk.locateLines)
  })
  const reason = after === '' ? 'hunk.noContext' : 'hunk.notLocated'
  return { ...rewritten, skipped: rewritten.skipped.map(({ id }) => ({ id, reason })) }
}

function rewrite<Hunk>(
  current: string,
  hunks: Hunk[],
  apply: (lines: string[], hunk: Hunk) => boolean,
): Rewritten<Hunk[]> {
  // Each with its own end, since a file may mix them.
  const lines = current.match(/[^\r\n]*(?:\r\n?|\n)|[^\r\n]+$/g) ?? []
  const skipped = hunks.toReversed().filter((hunk) => !apply(lines, hunk))
  const applied = hunks.length - skipped.length
  return { next: applied === 0 ? current : joinLines(lines, current), applied, skipped }
}

/** A new line ends as the file's do, and the last one has an end only if the file's last one had. */
function joinLines(lines: string[], current: string): string {
  const eol = current.includes('\r\n') ? '\r\n' : '\n'
  const text = lines.map((line) => (withoutEnd(line) === line ? line + eol : line)).join('')
  return withoutEnd(current) === current ? withoutEnd(text) : text
}

/** The context stays as the file has it: the user may have indented it since. */
function swap(
  lines: string[],
  { ctxBefore, ctxAfter }: HunkBlock,
  present: string[],
  wanted: string[],
): boolean {
  const start = locateBlock(lines, [...ctxBefore, ...present, ...ctxAfter])
  if (start !== undefined) lines.splice(start + ctxBefore.length, present.length, ...wanted)
  return start !== undefined
}

const READINGS = [withoutEnd, (line: string) => line.trimEnd(), (line: string) => line.trim()]

/** The one place by the strictest reading that finds any. */
function locateBlock(lines: string[], block: string[]): number | undefined {
  if (block.length === 0) return undefined
  for (const read of READINGS) {
    const [have, want] = [lines.map(read), block.map(read)]
    const starts = [...have.keys()].filter((start) => want.every((line, at) => line === have[start + at]))
    if (starts.length > 0) return starts.length === 1 ? starts[0] : undefined
  }
  return undefined
}

/** A final line end adds no line: an empty last line would stand in anchors that can never match. */
function linesOf(text: string): string[] {
  const lines = normalizeNewlines(text).split('\n')
  if (lines.at(-1) === '') lines.pop()
  return lines
}

function withoutEnd(text: string): string {
  return text.replace(/(?:\r\n?|\n)$/, '')
}

/** With the path in it, the same change in two files has two ids. */
function fingerprint(path: string, { ctxBefore, locateLines, replaceLines, ctxAfter }: HunkBlock): string {
  const text = [[path], ctxBefore, locateLines, replaceLines, ctxAfter]
    .map((lines) => lines.join('\n'))
    .join('\0')
  return fnv1a(text)
}
