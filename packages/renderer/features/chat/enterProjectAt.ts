import { errorText } from '@larkspan/core/result.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { editorStore } from '../editor/editorStore.ts'
import { isSameFile } from '../editor/paths.ts'
import { loadProject } from '../explorer/openProject.ts'

/** Makes a folder the open project without taking the keyboard. A failure ends in a toast. */
export async function enterProjectAt(path: string): Promise<void> {
  const { project: current, openProject, refreshProject } = editorStore.getState()
  if (isSameFile(path, current?.path ?? '')) return
  try {
    const project = await loadProject(path)
    if (!project) throw new Error(path)
    await openProject(project)
    // The agent goes on writing meanwhile, and the watcher is silent about that.
    await refreshProject()
  } catch (error) {
    showToast(t('ai.project.openFailed', { msg: errorText(error) }))
  }
}
