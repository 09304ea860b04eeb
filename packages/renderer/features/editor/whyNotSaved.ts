import { t } from '../../base/i18n/text.ts'
import { editorStore } from './editorStore.ts'

/** What to tell after `saveAllDirty` has failed: a stale tab is no trouble with the disk. */
export function whyNotSaved(diskTrouble: string): string {
  const { openFiles, staleFiles } = editorStore.getState()
  const names = openFiles.filter(({ id, dirty }) => dirty && id in staleFiles).map(({ fileName }) => fileName)
  return names.length > 0 ? t('editor.staleNotSaved', { names: names.join(', ') }) : diskTrouble
}
