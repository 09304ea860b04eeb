/** Checkpoints and restores in words. */
import type {
  CheckpointPreview,
  CheckpointRestoreResult,
  CheckpointView,
} from '@larkspan/core/git/checkpoint.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { timeAgo } from '../../../base/i18n/timeAgo.ts'

const MAX_NAMED_PATHS = 5

export function recordSubtitle(record: CheckpointView, now: number, t: Translate): string {
  const hasChat = record.sessionId && record.userMessageId
  const tag =
    record.kind === 'pre-restore'
      ? t('git.checkpoint.preRestoreTag')
      : hasChat && t('git.checkpoint.withChat')
  const files = t('git.checkpoint.fileCount', { n: record.fileCount })
  return [timeAgo(record.createdAt, now, t), files, tag].filter(Boolean).join(' · ')
}

export function previewLine({ counts }: CheckpointPreview, t: Translate): string {
  const n = counts.overwrite + counts.delete + counts.restore
  if (n === 0) return t('git.checkpoint.sumNone')
  const parts = [
    counts.overwrite && t('git.checkpoint.sumOverwrite', { n: counts.overwrite }),
    counts.delete && t('git.checkpoint.sumDelete', { n: counts.delete }),
    counts.restore && t('git.checkpoint.sumRestore', { n: counts.restore }),
  ]
  return t('git.checkpoint.previewLine', { n, summary: parts.filter(Boolean).join(' · ') })
}

/** Files that were as the newest checkpoint has them get no undo point of their own. */
export function restoreNotice(
  result: CheckpointRestoreResult,
  checkpoints: CheckpointView[],
  t: Translate,
): string {
  const head =
    result.changed > 0 ? t('git.checkpoint.restored', { n: result.changed }) : t('git.checkpoint.unchanged')
  const isUndoneByTurn = checkpoints.find(({ id }) => id === result.preRestoreId)?.kind === 'turn'
  return (
    head +
    verification(result, t) +
    t(isUndoneByTurn ? 'git.checkpoint.undoHintNewest' : 'git.checkpoint.undoHint')
  )
}

function verification({ verifyFailed, verifySkipped }: CheckpointRestoreResult, t: Translate): string {
  const n = verifyFailed.length
  if (n === 0) return verifySkipped ? t('git.checkpoint.verifySkipped') : ''
  const shown = verifyFailed.slice(0, MAX_NAMED_PATHS).join(t('common.listSeparator'))
  const more = n > MAX_NAMED_PATHS ? t('git.checkpoint.verifyMore', { n }) : ''
  return t('git.checkpoint.verifyFailed', { n, shown, more })
}
