import type { Translate } from '../../../base/i18n/text.ts'

const LINES_SHOWN = 200

/** The beginning of one side of a conflict, with a note where there is more. */
export function conflictRegionPreview(lines: readonly string[], t: Translate): string {
  if (lines.length === 0) return t('git.conflict.emptyRegion')
  const more = lines.length > LINES_SHOWN ? t('git.conflict.moreLines', { n: lines.length }) : ''
  return lines.slice(0, LINES_SHOWN).join('\n') + more
}
