/** Taking hunks of the last turn out of a file as it is now. */
import { rmSync } from 'node:fs'
import { applyHunkSelection } from '@larkspan/core/diff/hunks.ts'
import type { SkippedReviewHunk } from '@larkspan/core/git/review.ts'
import { errorText } from '@larkspan/core/result.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { say } from '../../base/say.ts'
import { writeFile } from '../../workspace/project/fileContent.ts'
import { readWorkingFile } from '../workingFile.ts'
import type { TurnFile } from './lastTurnFiles.ts'

interface TakenBack {
  applied: number
  skipped: SkippedReviewHunk[]
  /** The turn made the file, and nothing of that is left. The file is gone, unless the user has written in it. */
  isUnmade?: boolean
}

/** Takes back all hunks that are not to be kept, or, when one cannot be found, none. Throws when the file is unfit. */
export async function takeBackHunks(
  sessionId: string,
  { view, texts, original }: TurnFile,
  keep: ReadonlySet<string>,
): Promise<TakenBack> {
  if (!texts) throw new Error(say('git.review.binary'))
  const current = await readWorkingFile(view.absPath)
  if (current.kind !== 'text') throw new Error(say('git.review.unreadable'))
  const takenFrom = (text: string) => applyHunkSelection(view.relPath, texts.before, texts.after, keep, text)
  const { next, applied, skipped } = takenFrom(current.text)
  if (applied === 0 || skipped.length > 0) {
    return { applied: 0, skipped: skipped.map(({ id, reason }) => ({ id, reason: say(reason) })) }
  }
  // `next` may hold what the user has typed since: that would count as the agent's, and go with an undo.
  const ofAgent = takenFrom(texts.after)
  const left = ofAgent.skipped.length > 0 ? next : ofAgent.next
  const isUnmade = original === null && left === ''
  const isGone = isUnmade && next === ''
  try {
    if (isGone) rmSync(view.absPath)
    else writeFile(view.absPath, next)
  } catch (error) {
    throw new Error(say('git.review.writeFailed', { msg: errorText(error) }))
  }
  fileChangeTracker.updateLastTurnChangeAfter(sessionId, view.absPath, isUnmade ? null : left)
  return { applied, skipped: [], isUnmade }
}
