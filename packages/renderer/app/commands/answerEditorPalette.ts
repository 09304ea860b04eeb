/** The editor's F1 and the entry of its context menu open the workbench's palette, in place of Monaco's. */
import { monaco } from '../../features/editor/monaco/monaco.ts'
import { runSoon } from './Command.ts'
import { paletteStore } from './paletteStore.ts'

export function answerEditorPalette(): () => void {
  const open = () => runSoon(() => paletteStore.setState({ isOpen: true }))
  const command = monaco.editor.registerCommand('editor.action.quickCommand', open)
  return () => command.dispose()
}
