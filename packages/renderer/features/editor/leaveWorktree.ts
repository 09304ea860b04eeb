import { bridge } from '../../base/bridge.ts'
import { uiStore, type WorktreeView } from '../../base/state/uiStore.ts'
import { editorStore } from './editorStore.ts'

/** Saves what was edited in an agent's copy and opens the real project. When it throws, the copy stays open. */
export async function leaveWorktree({ realPath }: WorktreeView): Promise<void> {
  if (realPath) await editorStore.getState().openProject(await bridge.project.listFiles(realPath))
  uiStore.getState().setWorktreeView(null)
}
