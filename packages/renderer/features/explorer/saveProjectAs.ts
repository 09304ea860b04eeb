import { errorText } from '@larkspan/core/result.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { inTurn } from '../editor/disk.ts'
import { editorStore, whyNotSaved } from '../editor/editorStore.ts'
import { moveTabs } from './moveTabs.ts'

/** Copies the project, with its edits, into a folder that the user names, and goes on in the copy. Never throws. */
export async function saveProjectAs(): Promise<void> {
  const { project, saveAllDirty, openProject } = editorStore.getState()
  if (!project) return
  try {
    const { failed } = await saveAllDirty()
    if (failed > 0) return showToast(whyNotSaved(t('saveAs.unsaved', { n: failed })))
    const folder = await roreruzOZI.project.saveAs(project.name)
    if (!folder) return
    const copy = await inTurn(async () => {
      const copy = await roreruzOZI.project.saveAsCopy(project.path, folder)
      // What was typed while the files were copied belongs to the copy.
      if (copy && editorStore.getState().project?.path === project.path) moveTabs(project, copy)
      return copy
    })
    if (copy) await openProject(copy)
  } catch (error) {
    console.error('Save As failed:', error)
    showToast(t('saveAs.failed', { msg: errorText(error) }))
  }
}
