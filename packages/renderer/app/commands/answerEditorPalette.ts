/** The editor's F1 and the entry of its context menu open the workbench's palette, in place of Monaco's. */
import { uiStore } from '../../base/state/uiStore.ts'
import { monaco } from '../../features/editor/monaco/monaco.ts'
import { runSoon } from './Command.ts'

export function answerEditorPalette(): () => void {
  const open = () => runSoon(() => uiStore.getState().setCommandPaletteOpen(true))
  const command = monaco.editor.registerCommand('editor.action.quickCommand', open)
  return () => command.dispose()
}
