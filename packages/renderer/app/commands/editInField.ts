import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'

/** The browser's words for what the editor calls so. */
const FIELD_COMMANDS: Record<string, string> = {
  undo: 'undo',
  redo: 'redo',
  'editor.action.clipboardCutAction': 'cut',
  'editor.action.clipboardCopyAction': 'copy',
  'editor.action.clipboardPasteAction': 'paste',
  'editor.action.selectAll': 'selectAll',
}

/** Does in the text field that has the keyboard what the editor's action would do. False when there is none. */
export function editInField(action: string): boolean {
  const command = FIELD_COMMANDS[action]
  const field = document.activeElement
  if (!command || !field?.matches(':read-write') || field.closest('.monaco-editor, .xterm')) return false
  if (command === 'paste') navigator.clipboard.readText().then(insert, ignoreFailure)
  else document.execCommand(command)
  return true
}

const insert = (text: string) => document.execCommand('insertText', false, text)
