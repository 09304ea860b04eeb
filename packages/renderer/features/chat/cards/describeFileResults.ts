/** What an undo or a rewind could not take back, in words. */
import type { SkippedFile } from '@larkspan/core/types/fileChanges.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { baseName } from '../../editor/paths.ts'
import type { FileResults } from '../aiStore.ts'

const MAX_REASONS = 2

/** A file is listed once for each time that it was written. */
export const countFiles = (files: { path: string }[]): number => new Set(files.map(({ path }) => path)).size

/** Continues a notice; empty when all went well. */
export function describeLeftOvers({ reverted, skipped }: FileResults, t: Translate): string {
  const hunks = reverted.reduce((sum, file) => sum + (file.skippedHunks ?? 0), 0)
  return (
    (hunks > 0 ? t('ai.rewind.skipped', { n: hunks }) : '') +
    (skipped.length > 0 ? ` · ${summarizeSkippedFiles(skipped, t)}` : '')
  )
}

/** Names each file that still holds some of the agent's changes, or all of them. */
export function leftOversDetail({ reverted, skipped }: FileResults, t: Translate): string {
  const partly = reverted.flatMap(({ path, skippedHunks: n }) =>
    n ? { path, reason: t('ai.rewind.partly', { n }) } : [],
  )
  const lines = [...partly, ...skipped].map((file) =>
    t('common.labelled', { label: baseName(file.path), text: reasonOf(file, t) }),
  )
  return [...new Set(lines)].join('\n')
}

function summarizeSkippedFiles(skipped: SkippedFile[], t: Translate): string {
  const reasons = [...Map.groupBy(skipped, (file) => reasonOf(file, t))]
    .map(([reason, files]) => ({ reason, n: countFiles(files) }))
    .sort((a, b) => b.n - a.n)
    .map(({ reason, n }) => (n > 1 ? t('ai.rewind.skipItem', { reason, n }) : reason))
  const named = reasons.slice(0, MAX_REASONS).join(t('common.clauseSeparator'))
  return (
    t('ai.rewind.skipCount', { n: countFiles(skipped) }) +
    named +
    (reasons.length > MAX_REASONS ? t('ai.rewind.skipEtc') : '')
  )
}

const reasonOf = (file: SkippedFile, t: Translate) => file.reason || t('ai.rewind.unknownReason')
