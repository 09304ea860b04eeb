import { t } from '../base/i18n/text.ts'
import { askToConfirm } from '../base/kit/askToConfirm.ts'
import { editorStore } from '../features/editor/editorStore.ts'

/** Loads the page anew; edits that cannot be saved are dropped only when the user says so. */
export async function saveAndReload(): Promise<void> {
  const { failed } = await editorStore.getState().saveAllDirty()
  if (failed === 0 || (await askToConfirm(t('app.reload'), t('app.reloadUnsaved', { n: failed }))))
    location.reload()
}
