import { t } from '../base/i18n/text.ts'
import { askToConfirm } from '../base/kit/askToConfirm.ts'
import { turnStore } from '../features/chat/turn/turnStore.ts'
import { keepEdits } from '../features/editor/keepEdits.ts'
import { saveEverything, unsavedFiles } from '../features/editor/saveForClosing.ts'

/** Past the browser's cache. No script may ask for such a reload, so the page's files are fetched again before it. */
export async function saveAndForceReload(): Promise<void> {
  const files = new Set(performance.getEntriesByType('resource').map(({ name }) => name))
  const own = [...files].filter((file) => file.startsWith(`${location.origin}/`))
  await Promise.allSettled(own.map((file) => fetch(file, { cache: 'reload' })))
  await saveAndReload()
}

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
