import { isInLibrary } from '@larkspan/core/project/isInLibrary.ts'
import { preferences } from '../../base/state/preferences.ts'
import { getWorkspace } from '../../base/state/useWorkspace.ts'
import { editorStore } from '../editor/editorStore.ts'
import { isInside } from '../editor/paths.ts'

/**
 * Where new projects are proposed: never inside the open one, which can be its own workspace, nor inside a library, whose
 * next version takes the place of its folder.
 */
export function placeForProjects(): string {
  const workspace = getWorkspace()
  const { project } = editorStore.getState()
  const isTaken = (project && isInside(project.path, workspace)) || isInLibrary(workspace)
  return isTaken ? preferences.getState().workspacePath : workspace
}
