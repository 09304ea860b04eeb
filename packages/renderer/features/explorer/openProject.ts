/** The ways to open a project that exists. A failure ends in a toast, and the project that was open stays open. */
import { errorText } from '@larkspan/core/result.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { enterProject, inTurn } from '../editor/disk.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'
import { jumpTo } from '../editor/openPath.ts'
import { takeEditsToRenamed } from './moveTabs.ts'

export async function openProjectFromDialog(): Promise<void> {
  try {
    const project = await bridge.project.open()
    if (project) await switchTo(project)
  } catch (error) {
    reportFailure(error)
  }
}

/** Where the folder is gone, or the core process trusts it no longer, the user is asked to pick it again. */
export async function openRecentProject(path: string): Promise<void> {
  const project = (await loadProject(path)) ?? (await pickAgain(path))
  if (!project) return
  try {
    await switchTo(project)
  } catch (error) {
    return reportFailure(error)
  }
  await bridge.project.addRecent(project.name, project.path).catch(ignoreFailure)
}

async function switchTo(project: ProjectInfo): Promise<void> {
  await inTurn(() => takeEditsToRenamed(project))
  // With the project itself. Once its unsaved texts are compared with the disk, the user may be writing elsewhere.
  const stopListening = onProjectSwitch(() => jumpTo())
  await editorStore.getState().openProject(project).finally(stopListening)
}

/** A project outside the current workspace can be listed only after the workspace has moved to it. */
export function loadProject(path: string): Promise<ProjectInfo | undefined> {
  const list = () => bridge.project.listFiles(path).catch(ignoreFailure)
  return inTurn(async () => {
    const nearby = await list()
    if (nearby) return nearby
    const { currentWorkspace } = uiStore.getState()
    await enterProject({ path })
    const elsewhere = await list()
    if (!elsewhere) await moveBack(currentWorkspace)
    return elsewhere
  })
}

async function moveBack(currentWorkspace: string): Promise<void> {
  await bridge.project.setCurrent(editorStore.getState().project?.path ?? '').catch(ignoreFailure)
  await bridge.workspace.setCurrent(currentWorkspace).catch(ignoreFailure)
  uiStore.setState({ currentWorkspace })
}

async function pickAgain(path: string): Promise<ProjectInfo | undefined> {
  const answer = await bridge.project.reopen(path).catch(reportFailure)
  if (answer?.isGone && !answer.project) showToast(t('file.recentMissing'))
  return answer?.project ?? undefined
}

function reportFailure(error: unknown): undefined {
  console.error('[Project] Failed to open project:', error)
  showToast(t('toast.openProjectFailed', { msg: errorText(error) }))
}
