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

/** Where the editor itself takes the keys; the field of its search is one like any other. */
const EDITOR = '.native-edit-context, .ime-text-area, .inputarea'

/** Does in the text field that has the keyboard what the editor's action would do. False when there is none. */
export function editInField(action: string): boolean {
  const command = FIELD_COMMANDS[action]
  const field = document.activeElement
  if (!command || !field?.matches(':read-write') || field.matches(EDITOR)) return false
  if (command === 'paste') navigator.clipboard.readText().then(insert, ignoreFailure)
  else document.execCommand(command)
  return true
}

function insert(text: string): void {
  const terminal = document.activeElement?.closest('.xterm')
  if (!terminal) return void document.execCommand('insertText', false, text)
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  terminal.dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
}
