/**
 * All calls of a reply are written from the same reading: the lines that one of them adds or takes out move those that the
 * next one names.
 */
import type { AgentEventTarget } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'

/** The lines from `first` to `last`, as counted right before the edit, have become `by` more. */
export interface LineEdit {
  first: number
  last: number
  by: number
}

const edits = new WeakMap<ToolRun, Map<string, LineEdit[]>>()

/** What the reply has edited in the file so far. */
export const editsInReply = (path: string, run: ToolRun, { turn }: AgentEventTarget): LineEdit[] =>
  edits.getOrInsertComputed(run, () => new Map()).getOrInsertComputed(`${turn}:${path}`, () => [])

/** Where a range of lines is after the edits; nothing when one of them has moved lines within it. */
export function whereNow(first: number, last: number, edits: LineEdit[]): [number, number] | undefined {
  for (const edit of edits) {
    if (edit.by === 0 || edit.first > last) continue
    if (edit.last >= first) return undefined
    first += edit.by
    last += edit.by
  }
  return [first, last]
}
