/** The window closes only when every edit is on disk. */
import { roreruzOZI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { editorStore, hasEdits } from './editorStore.ts'

/** `saveOthers` saves what else must outlive the window, and never fails. */
export function answerBeforeClose(saveOthers: () => Promise<void>): () => void {
  window.addEventListener('beforeunload', objectWhileUnsaved)
  const stopAnswering = roreruzOZI.app.onBeforeClose(async () => {
    const { failed } = await editorStore.getState().saveAllDirty()
    if (failed > 0) return showToast(`${t('ai.file.saveFailedClose', { n: failed })} (${unsavedNames()})`)
    await saveOthers()
    // The window may be gone before the answer comes.
    await roreruzOZI.windowControls.closeNow().catch(ignoreFailure)
  })
  return () => {
    window.removeEventListener('beforeunload', objectWhileUnsaved)
    stopAnswering()
  }
}

function unsavedNames(): string {
  const unsaved = editorStore.getState().openFiles.filter((tab) => tab.dirty)
  return unsaved.map((tab) => tab.fileName).join(', ')
}

/** In a tab of the user's own browser nobody asks the page to save, so the browser has to ask the user. */
function objectWhileUnsaved(event: BeforeUnloadEvent): void {
  if (hasEdits()) event.preventDefault()
}
