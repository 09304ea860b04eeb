/** Puts a text that came from elsewhere into a model, as one step that Undo takes back. */
import { type Highlight, planBufferEdit } from '../planBufferEdit.ts'
import { type Model, monaco } from './monaco.ts'

/** Answers the changed lines, unless nothing or nearly everything changed. */
export function applyBufferText(model: Model, text: string): Highlight | undefined {
  const plan = planBufferEdit(model.getValue(), text)
  model.pushStackElement()
  if (plan !== 'same') {
    const edit = plan === 'whole' ? { range: model.getFullModelRange(), text } : plan
    model.pushEditOperations(
      null,
      [{ range: edit.range, text: edit.text, forceMoveMarkers: true }],
      () => null,
    )
  }
  // Otherwise the next save would bring the old line ends back.
  const { CRLF, LF } = monaco.editor.EndOfLineSequence
  if (text.includes('\n')) model.pushEOL(text.includes('\r\n') ? CRLF : LF)
  model.pushStackElement()
  return typeof plan === 'string' ? undefined : plan.highlight
}
