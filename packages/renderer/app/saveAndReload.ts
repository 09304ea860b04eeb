import { t } from '../base/i18n/text.ts'
import { askToConfirm } from '../base/kit/askToConfirm.ts'
import { turnStore } from '../features/chat/turn/turnStore.ts'
import { keepEdits } from '../features/editor/keepEdits.ts'
import { saveEverything, unsavedFiles } from '../features/editor/saveForClosing.ts'

/**
 * Loads the page anew. A running turn would end with the page, so the user is asked first. Edits that cannot be saved
 * are there again once their project is opened; where not even a copy can be kept, they are dropped only when the user
 * says so.
 */
export async function saveAndReload(): Promise<void> {
  const stopsAgent = turnStore.getState().running !== undefined
  if (stopsAgent && !(await askToConfirm(t('app.reload'), t('app.reloadAtWork')))) return
  await saveEverything()
  const isKept = await keepEdits()
  const n = unsavedFiles().length
  if (isKept || (await askToConfirm(t('app.reload'), t('app.reloadUnsaved', { n })))) location.reload()
}
