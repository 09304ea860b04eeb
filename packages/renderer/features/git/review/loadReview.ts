import type { TurnReview } from '@larkspan/core/git/review.ts'
import { roreruzOZI } from '../../../base/bridge.ts'
import { aiStore } from '../../chat/aiStore.ts'
import { isInside } from '../../editor/paths.ts'
import { answerOf, type GitState, gitStore, takingTurns } from '../gitStore.ts'

/** Reads what the last turn of the chat on screen has changed. */
export const loadReview = takingTurns(async (update) => {
  const { currentSessionId } = aiStore.getState()
  const { queryDir } = gitStore.getState()
  if (!currentSessionId || !queryDir) return update({ review: null, reviewError: '' })
  const answer = await answerOf(roreruzOZI.git.review(currentSessionId, queryDir))
  // Whoever has shown another chat meanwhile has asked for its review too.
  if (currentSessionId !== aiStore.getState().currentSessionId) return
  update(answer.ok ? showing(answer.review) : { review: null, reviewError: answer.error })
})

/** Within one turn, what the user has unticked stays unticked. */
export function showing(review: TurnReview): Partial<GitState> {
  const { review: shown, postponedTurn, queryDir, applyOutcome: outcome } = gitStore.getState()
  const applyOutcome = outcome?.userMessageId === review.userMessageId ? outcome : null
  // A chat goes on when another project is opened. Files outside the repository go by their full paths.
  const isOfThisProject = review.files.some(
    ({ relPath, absPath }) => relPath !== absPath || isInside(queryDir, absPath),
  )
  if (!isOfThisProject || review.userMessageId === postponedTurn)
    return { review: null, reviewError: '', applyOutcome }
  const isSameTurn = review.userMessageId === shown?.userMessageId
  return { review, reviewError: '', applyOutcome, ...(!isSameTurn && { dropped: new Set() }) }
}
