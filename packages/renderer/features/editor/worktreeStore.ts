/** An agent's isolated copy of a project, while the editor shows it in place of the real one. */
import { bridge } from '../../base/bridge.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { editorStore } from './editorStore.ts'

export interface WorktreeView {
  sessionId: string
  path: string
  realPath: string
}

export const worktreeStore = makeStore<{ view?: WorktreeView }>(() => ({}))

export const showWorktree = (view?: WorktreeView): void => worktreeStore.setState({ view })

/** Saves what was edited in an agent's copy and opens the real project. When it throws, the copy stays open. */
export async function leaveWorktree({ realPath }: WorktreeView): Promise<void> {
  if (realPath) await editorStore.getState().openProject(await bridge.project.listFiles(realPath))
  showWorktree()
}
