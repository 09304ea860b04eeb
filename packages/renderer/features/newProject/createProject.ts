import { errorText } from '@larkspan/core/result.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import type { InterpreterChoice } from './interpreters.ts'

export interface ProjectOrder {
  name: string
  location: string
  type: string
  /** Only where the user chose one: it changes the setting for all projects. */
  interpreter?: InterpreterChoice
}

/** Characters that Windows allows in no folder's name; a project should open on every system. */
export const hasForbiddenCharacter = (name: string): boolean => /[\\/:*?"<>|]/.test(name)

/** Creates a project and opens it. Answers whether it exists now; what goes wrong is told in a toast. */
export async function createProject({ name, location, type, interpreter }: ProjectOrder): Promise<boolean> {
  if (!location) {
    showToast(t('newProject.noLocation'))
    return false
  }

  let project: ProjectInfo
  try {
    project = await bridge.project.new(name, withoutTrailingBackslashes(location), type)
  } catch (error) {
    showToast(t('newProject.failed', { msg: errorText(error) }))
    return false
  }
  if (interpreter)
    await bridge.interpreters.setActive(interpreter.language, interpreter.path).catch(ignoreFailure)

  try {
    await editorStore.getState().openProject(project)
    const { leftPanelVisible, leftPanelTab, setLeftPanelTab } = uiStore.getState()
    // There a new product shows its stages, and any other project has left it.
    if (!leftPanelVisible || leftPanelTab !== 'product') setLeftPanelTab('files')
  } catch (error) {
    showToast(t('newProject.openFailed', { msg: errorText(error) }))
  }
  return true
}

/** A drive's root keeps one: "D:" alone is no absolute path. */
const withoutTrailingBackslashes = (path: string): string => path.replace(/(?<!^[a-z]:)\\+$/i, '')
