/** What the user has done to the file tree of the open project; it stays while another panel shows. */
import { bridge } from '../../base/bridge.ts'
import { inPauses } from '../../base/kit/inPauses.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'
import type { TreeNode } from './buildFileTree.ts'

/** An undo may write thousands of files in a row. */
const BURST_PAUSE_MS = 100

export type NameQuestion = { kind: 'file' | 'folder'; inFolder: string } | { kind: 'rename'; node: TreeNode }

interface ExplorerState {
  /** Folders by `relPath`; all others are expanded. */
  collapsed: ReadonlySet<string>
  /** The `relPath` of the row on which the keys act. */
  cursor: string | null
  question: NameQuestion | null

  toggleFolder(relPath: string): void
  /** Moves the cursor and expands the folders above it. */
  moveCursor(relPath: string): void
  askForName(question: NameQuestion | null): void
}

export const explorerStore = makeStore<ExplorerState>((set, get) => ({
  collapsed: new Set(),
  cursor: null,
  question: null,

  toggleFolder(relPath) {
    const collapsed = new Set(get().collapsed)
    if (!collapsed.delete(relPath)) collapsed.add(relPath)
    set({ collapsed })
  },
  moveCursor(cursor) {
    for (const folder of get().collapsed) if (cursor.startsWith(`${folder}/`)) get().toggleFolder(folder)
    set({ cursor })
  },
  askForName: (question) => set({ question }),
}))

export function resetExplorerOnSwitch(): () => void {
  return onProjectSwitch(() => explorerStore.setState(explorerStore.getInitialState()))
}

/** The watcher is silent about what the program writes itself, so the agent's files are listed on its own word. */
export function followAgentEdits(): () => void {
  const refresh = inPauses(() => editorStore.getState().refreshProject())
  return bridge.ai.onFileChanged(() => refresh(BURST_PAUSE_MS))
}
