/** Puts a text that came from elsewhere into a model, as one step that Undo takes back. */
import { type BlockEdit, type Highlight, planBufferEdit, planLineEdits } from '../planBufferEdit.ts'
import { type Model, monaco } from './monaco.ts'

/** Answers the changed lines, unless nothing or nearly everything changed. */
export function applyBufferText(model: Model, text: string): Highlight | undefined {
  const plan = planBufferEdit(model.getValue(), text)
  if (plan === 'same') applyEdits(model, text, [])
  else applyEdits(model, text, [plan === 'whole' ? { range: model.getFullModelRange(), text } : plan])
  return typeof plan === 'string' ? undefined : plan.highlight
}

/** The same, but changes only the lines that differ, wherever they stand: the caret stays in its line. */
export function applyLineEdits(model: Model, text: string): void {
  applyEdits(model, text, planLineEdits(model.getValue(), text))
}

function applyEdits(model: Model, text: string, edits: Pick<BlockEdit, 'range' | 'text'>[]): void {
  model.pushStackElement()
  const operations = edits.map(({ range, text }) => ({ range, text, forceMoveMarkers: true }))
  // Else the next edit takes the indentation out of a line that the user has just begun.
  model.applyEdits([])
  if (operations.length > 0) model.pushEditOperations(null, operations, () => null)
  // Otherwise the next save would bring the old line ends back.
  const { CRLF, LF } = monaco.editor.EndOfLineSequence
  if (text.includes('\n')) model.pushEOL(text.includes('\r\n') ? CRLF : LF)
  model.pushStackElement()
}
