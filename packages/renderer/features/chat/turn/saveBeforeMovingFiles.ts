import { t } from '../../../base/i18n/text.ts'
import { editorStore } from '../../editor/editorStore.ts'

/**
 * An undo, a redo, a rewind or a run's patch keeps the user's edits only where it finds them on the disk, and the
 * tabs then take the disk's text. Throws while a tab stays unsaved.
 */
export async function saveBeforeMovingFiles(): Promise<void> {
  const { failed } = await editorStore.getState().saveAllDirty()
  if (failed > 0) throw new Error(t('git.panel.unsaved'))
}
