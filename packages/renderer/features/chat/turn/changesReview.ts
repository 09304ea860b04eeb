/** The card of what the newest turn has changed, which the user may take back one by one. */
import type { ReviewHunk } from '@larkspan/core/diff/hunks.ts'
import type { ReviewFile } from '@larkspan/core/git/review.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { aiStore, isRequest } from '../aiStore.ts'
import { readLastChanges } from './lastChanges.ts'
import { mayChange } from './otherProject.ts'
import { type TurnState, turnStore } from './turnStore.ts'

/** Nothing while a turn runs, nor once the newest request is another one. */
export function changesOnCard(
  { running, cardOf, lastChanges }: TurnState,
  chat: DisplayMessage[],
): ReviewFile[] {
  if (running || !lastChanges?.ok) return []
  const { userMessageId, files } = lastChanges.review
  const isOnCard = userMessageId === cardOf && userMessageId === chat.findLast(isRequest)?.id
  return isOnCard ? files.filter((file) => file.deleted || file.binary || file.hunks.length > 0) : []
}

export const putCardAway = (): void => turnStore.setState({ cardOf: undefined })

export async function rejectChangeHunk(
  { absPath, relPath, hunks }: ReviewFile,
  rejected: ReviewHunk,
): Promise<void> {
  if (!(await mayChange([absPath]))) return
  const keepIds = hunks.map(({ id }) => id).filter((id) => id !== rejected.id)
  try {
    const answer = await bridge.git.reviewRejectHunk(
      aiStore.getState().currentSessionId ?? '',
      absPath,
      relPath,
      keepIds,
    )
    if (!answer.ok) throw new Error(answer.error)
    if (answer.skipped[0]) throw new Error(answer.skipped[0].reason)
    await readLastChanges()
    showToast(t('ai.changes.rejected'))
  } catch (error) {
    showToast(t('ai.changes.rejectFailed', { msg: errorText(error) }))
  }
}
