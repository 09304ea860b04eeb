import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { editorStore, whyNotSaved } from '../editor/editorStore.ts'
import { saveForClosing, unsavedFiles } from '../editor/saveForClosing.ts'

let isClosing = false

/** Saves every edit and closes the project; while an edit cannot be saved it stays open, and a toast says so. */
export async function closeProject(): Promise<void> {
  const { project, closeSketch } = editorStore.getState()
  if (!project || isClosing) return
  isClosing = true
  try {
    if (!(await saveForClosing()) || !(await closeSketch())) return reportUnsaved()
    bridge.backend.stopStdio(project.path).catch(ignoreFailure)
  } finally {
    isClosing = false
  }
}

function reportUnsaved(): void {
  showToast(whyNotSaved(t('toast.closeProjectFailed', { n: unsavedFiles().length })))
}
