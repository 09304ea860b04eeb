import { t } from '../base/i18n/text.ts'
import { askToConfirm } from '../base/kit/askToConfirm.ts'
import { saveEverything, unsavedFiles } from '../features/editor/saveForClosing.ts'

/** Loads the page anew; edits that cannot be saved are dropped only when the user says so. */
export async function saveAndReload(): Promise<void> {
  await saveEverything()
  const n = unsavedFiles().length
  if (n === 0 || (await askToConfirm(t('app.reload'), t('app.reloadUnsaved', { n })))) location.reload()
}
