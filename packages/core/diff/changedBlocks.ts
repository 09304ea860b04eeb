import { diffIndices } from 'node-diff3'
import { splitLines } from '../text/splitLines.ts'

/** A run of lines that differ. The numbers count the lines of either text from 0. */
export interface ChangedBlock {
  start: number
  removed: number
  newStart: number
  added: string[]
}

/** Where two texts differ, from top to bottom. Fast in texts of any length; line ends do not count. */
export const changedBlocks = (before: string, after: string): ChangedBlock[] =>
  diffIndices(splitLines(before), splitLines(after)).map(
    ({ buffer1: [start, removed], buffer2: [newStart], buffer2Content: added }) => ({
      start,
      removed,
      newStart,
      added,
    }),
  )
