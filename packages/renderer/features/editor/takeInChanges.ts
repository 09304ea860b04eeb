/** What becomes of an edited tab when another program has changed its file. */
import { isCircuit } from '@larkspan/core/circuit/isCircuit.ts'
import { changedBlocks } from '@larkspan/core/diff/changedBlocks.ts'
import { mergeTexts } from '@larkspan/core/diff/mergeTexts.ts'
import { splitLines } from '@larkspan/core/text/splitLines.ts'
import type { OpenFile } from './tabs.ts'

/** Beyond it the file is another one, as after a formatter or on another branch. */
const MAX_REPLACED_SHARE = 0.7

/** The tab's text with the changes in it, or nothing where the user has to choose between the two. */
export function takeInChanges(
  { id, content, savedContent: base }: OpenFile,
  diskText: string,
): string | undefined {
  if (base === undefined || isCircuit(id)) return undefined
  const isHalfWritten = base.startsWith(diskText)
  if (isHalfWritten || replacedShare(base, diskText) > MAX_REPLACED_SHARE) return undefined
  const merged = mergeTexts(base, content, diskText)
  return merged.ok ? merged.text : undefined
}

function replacedShare(before: string, after: string): number {
  const replaced = changedBlocks(before, after).reduce((sum, { removed }) => sum + removed, 0)
  return replaced / splitLines(before).length
}
