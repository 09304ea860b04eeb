import type { TurnReview } from '@larkspan/core/git/review.ts'
import { roreruzOZI } from '../../../base/bridge.ts'
import { aiStore } from '../../chat/aiStore.ts'
import { answerOf, type GitState, gitStore, newestOnly } from '../gitStore.ts'

const ticket = newestOnly()

/** Reads what the last turn of the chat on screen has changed. */
export async function loadReview(): Promise<void> {
  const update = ticket()
  const { currentSessionId } = aiStore.getState()
  const { queryDir } = gitStore.getState()
  if (!currentSessionId || !queryDir) return update({ review: null, reviewError: '' })
  const answer = await answerOf(roreruzOZI.git.review(currentSessionId, queryDir))
  update(answer.ok ? showing(answer.review) : { review: null, reviewError: answer.error })
}

/** Within one turn, what the user has unticked stays unticked. */
export function showing(review: TurnReview): Partial<GitState> {
  const { review: shown, postponedTurn } = gitStore.getState()
  if (review.files.length === 0 || review.userMessageId === postponedTurn)
    return { review: null, reviewError: '' }
  const isSameTurn = review.userMessageId === shown?.userMessageId
  return { review, reviewError: '', ...(!isSameTurn && { dropped: new Set(), applyOutcome: null }) }
}
