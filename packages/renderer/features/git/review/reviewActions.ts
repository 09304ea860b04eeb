/** Choosing among the agent's changes, and acting on the choice. */
import { type ReviewFile, selectionKeys, type TurnReview } from '@larkspan/core/git/review.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { aiStore } from '../../chat/aiStore.ts'
import { readLastChanges } from '../../chat/turn/lastChanges.ts'
import { turnStore } from '../../chat/turn/turnStore.ts'
import { changeRepo } from '../changes/changeActions.ts'
import { answerOf, gitStore } from '../gitStore.ts'
import { offeredReview } from './offeredReview.ts'

export const keysOf = (files: ReviewFile[]): string[] => files.flatMap(selectionKeys)

export function setKept(keys: string[], isKept: boolean): void {
  const others = [...gitStore.getState().dropped].filter((key) => !keys.includes(key))
  gitStore.setState({ dropped: new Set(isKept ? others : [...others, ...keys]) })
}

/** Puts the review away and touches no file. */
export function clearReview(): void {
  gitStore.setState(({ postponedTurn }) => ({
    applyOutcome: null,
    postponedTurn: offeredReview()?.userMessageId ?? postponedTurn,
  }))
}

export async function applyAndStage(): Promise<void> {
  const { dropped } = gitStore.getState()
  const review = offeredReview()
  const sessionId = aiStore.getState().currentSessionId
  const repoRoot = review?.repoRoot
  if (!repoRoot || !sessionId || turnStore.getState().running) return
  await changeRepo(async (update) => {
    // The core takes back every hunk that is not named, also one that this page has never seen.
    await readLastChanges()
    const { lastChanges } = turnStore.getState()
    if (lastChanges?.ok === false) return lastChanges.error
    if (identityOf(offeredReview()) !== identityOf(review)) return t('git.review.stale')
    const keepIds = keysOf(review.files).filter((key) => !dropped.has(key))
    const answer = await answerOf(bridge.git.applyAndStage(sessionId, repoRoot, keepIds))
    if (!answer.ok) return answer.error
    update({ applyOutcome: answer.result.hasSkipped ? answer.result : null })
  })
}

const identityOf = (review?: TurnReview) =>
  review && [review.userMessageId, ...keysOf(review.files)].join('\n')
