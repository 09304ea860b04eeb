import { errorText } from '@larkspan/core/result.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { inTurn } from '../editor/disk.ts'
import { editorStore } from '../editor/editorStore.ts'
import { relativePath, resolvePath } from '../editor/paths.ts'
import { whyNotSaved } from '../editor/whyNotSaved.ts'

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
      if (copy && editorStore.getState().project?.path === project.path) moveTabs(project, copy)
      return copy
    })
    if (copy) await openProject(copy)
  } catch (error) {
    console.error('Save As failed:', error)
    showToast(t('saveAs.failed', { msg: errorText(error) }))
  }
}

/** What was typed while the files were copied belongs to the copy. Its main sketch is called as its folder is. */
function moveTabs(from: ProjectInfo, to: ProjectInfo): void {
  const { openFiles, reassociateFile } = editorStore.getState()
  const isRenamed = (path: string) =>
    path === `${from.name}.ino` && !to.files.some((file) => file.relativePath === path)
  for (const { id } of openFiles) {
    const path = relativePath(from.path, id)
    if (path) reassociateFile(id, resolvePath(to.path, isRenamed(path) ? `${to.name}.ino` : path))
  }
  editorStore.setState({ project: to })
}
