import type { TurnReview } from '@larkspan/core/git/review.ts'
import { type TurnState, turnStore } from '../../chat/turn/turnStore.ts'
import { isInside } from '../../editor/paths.ts'
import { type GitState, gitStore } from '../gitStore.ts'

/** The last turn's changes, unless they are another project's or the user has put them off. */
export const offeredReview = (): TurnReview | undefined =>
  offeredOf(turnStore.getState().lastChanges, gitStore.getState())

export function useOfferedReview(): TurnReview | undefined {
  const lastChanges = turnStore((state) => state.lastChanges)
  return gitStore((state) => offeredOf(lastChanges, state))
}

function offeredOf(
  lastChanges: TurnState['lastChanges'],
  { queryDir, postponedTurn }: GitState,
): TurnReview | undefined {
  if (!lastChanges?.ok || lastChanges.review.userMessageId === postponedTurn) return undefined
  // A chat goes on when another project is opened. Files outside the repository go by their full paths.
  const isOfThisProject = lastChanges.review.files.some(
    ({ relPath, absPath }) => relPath !== absPath || isInside(queryDir, absPath),
  )
  return isOfThisProject ? lastChanges.review : undefined
}
