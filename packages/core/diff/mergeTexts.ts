/**
 * Joins two edits of one text by their places: lines that do not touch are both kept, and where they touch neither side
 * wins. Lines are compared without their ends.
 */
import { diff3MergeRegions, diffComm } from 'node-diff3'
import { splitLines } from '../text/splitLines.ts'

/** Both count from 1. */
export interface LineSpan {
  first: number
  last: number
}

/** `touching` names the lines of `theirs` that both sides have changed. */
export type MergedTexts = { ok: true; text: string } | { ok: false; touching: LineSpan[] }

/** `theirs` is the file as it is now: the merged text has its line ends. Equal changes count once. */
export function mergeTexts(base: string, mine: string, theirs: string): MergedTexts {
  const [origin, own, others] = [linesOf(base), linesOf(mine), linesOf(theirs)]
  const merged: string[][] = []
  const touching: LineSpan[] = []
  for (const region of diff3MergeRegions(own, origin, others)) {
    if (region.stable) merged.push(region.bufferContent)
    else if (isSame(region.aContent, region.bContent)) merged.push(region.bContent)
    else {
      const first = region.bStart + 1
      touching.push({ first, last: Math.max(first, region.bStart + region.bLength) })
    }
  }
  if (touching.length > 0) return { ok: false, touching }
  const endedBy = endsWithLineEnd(mine) === endsWithLineEnd(base) ? theirs : mine
  return { ok: true, text: joinWithEndsOf(theirs, others, merged.flat(), endsWithLineEnd(endedBy)) }
}

/** A file may mix its ends: each line keeps its own, and a new one ends as most do. */
function joinWithEndsOf(file: string, fileLines: string[], lines: string[], isEnded: boolean): string {
  const fileEnds: string[] = file.match(/\r\n|\r|\n/g) ?? []
  const usual = fileEnds.filter((end) => end === '\r\n').length * 2 > fileEnds.length ? '\r\n' : '\n'
  let below = 0
  const ends = diffComm(fileLines, lines).flatMap(({ common, buffer1 = common, buffer2 = common }) => {
    const oldEnds = fileEnds.slice(below, (below += buffer1!.length))
    return buffer2!.map((_, index) => oldEnds[index] ?? usual)
  })
  const text = lines.map((line, index) => line + ends[index]).join('')
  return isEnded ? text : text.replace(/\r?\n$|\r$/, '')
}

/** A final line end adds no line: else ending the last line would touch what is written below it. */
const linesOf = (text: string): string[] => splitLines(text).slice(0, endsWithLineEnd(text) ? -1 : undefined)
const endsWithLineEnd = (text: string): boolean => /[\r\n]$/.test(text)
const isSame = (one: string[], other: string[]) =>
  one.length === other.length && one.every((line, index) => line === other[index])
