import { preferences } from './preferences.ts'
import { uiStore } from './uiStore.ts'

/** The workspace of this run, else the saved one. */
export function useWorkspace(): string {
  const current = uiStore((state) => state.currentWorkspace)
  const saved = preferences((state) => state.workspacePath)
  return current || saved
}

export const getWorkspace = (): string =>
  uiStore.getState().currentWorkspace || preferences.getState().workspacePath

/** Where new projects are proposed: never inside a library, whose next version takes the place of its folder. */
export const placeForProjects = (workspace: string): string =>
  /[\\/]libraries([\\/]|$)/i.test(workspace) ? preferences.getState().workspacePath : workspace
