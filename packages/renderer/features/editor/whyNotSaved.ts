import { t } from '../../base/i18n/text.ts'
import { whyFileNotSaved } from './editorStore.ts'
import { unsavedFiles } from './saveForClosing.ts'

/** What to tell after `saveAllDirty` has failed: a stale tab is no trouble with the disk. */
export function whyNotSaved(diskTrouble: string): string {
  const names = unsavedFiles()
    .filter(({ isStale }) => isStale)
    .map(({ fileName }) => fileName)
  return names.length > 0
    ? t('editor.staleNotSaved', { names: names.join(t('common.listSeparator')) })
    : whyFileNotSaved(diskTrouble)
}
