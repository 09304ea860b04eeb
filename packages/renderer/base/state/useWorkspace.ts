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
