/** The changes of the newest turn, which the user may take back one by one. */
import type { ReviewHunk } from '@larkspan/core/diff/hunks.ts'
import type { ReviewFile } from '@larkspan/core/git/review.ts'
import { errorText } from '@larkspan/core/result.ts'
import { roreruzOZI } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { aiStore, isRequest } from '../aiStore.ts'
import { turnStore } from './turnStore.ts'

/** Never fails: without an answer about the newest turn there is no review. */
export async function loadChangesReview(): Promise<void> {
  const { currentSessionId } = aiStore.getState()
  const projectPath = editorStore.getState().project?.path
  if (!currentSessionId || !projectPath) return
  const answer = await roreruzOZI.git.review(currentSessionId, projectPath).catch(ignoreFailure)
  const review = answer?.ok ? answer.review : undefined
  const isNewest = review?.userMessageId === aiStore.getState().chatMessages.findLast(isRequest)?.id
  const files = isNewest
    ? review?.files.filter((file) => file.deleted || file.binary || file.hunks.length > 0)
    : []
  turnStore.setState({ review: files?.length ? files : undefined })
}

export async function rejectChangeHunk(
  { absPath, relPath, hunks }: ReviewFile,
  rejected: ReviewHunk,
): Promise<void> {
  const keepIds = hunks.map(({ id }) => id).filter((id) => id !== rejected.id)
  try {
    const answer = await roreruzOZI.git.reviewRejectHunk(
      aiStore.getState().currentSessionId ?? '',
      absPath,
      relPath,
      keepIds,
    )
    if (!answer.ok) throw new Error(answer.error)
    if (answer.skipped[0]) throw new Error(answer.skipped[0].reason)
    await loadChangesReview()
    showToast(t('ai.changes.rejected'))
  } catch (error) {
    showToast(t('ai.changes.rejectFailed', { msg: errorText(error) }))
  }
}
