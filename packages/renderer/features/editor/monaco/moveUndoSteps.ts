/**
 * The steps that can be undone go along to the model of a renamed file. Monaco keeps them under the file's address and has
 * no public way to change that; this is how its own model service hands them to a file that is opened again.
 */
import { type Model, monaco } from './monaco.ts'

interface Inside {
  _undoRedoService: {
    /** The steps that were undone come last first. */
    getElements(address: monaco.Uri): { past: Step[]; future: Step[] }
    removeElements(address: monaco.Uri): void
    pushElement(step: Step): void
    undo(address: monaco.Uri): void
  }
  _overwriteVersionId(id: number): void
  _overwriteAlternativeVersionId(id: number): void
}

interface Step {
  setModel(model: Pick<Model, 'uri'>): void
}

/** Both hold the same text. */
export function moveUndoSteps(from: Model, to: Model): void {
  from.pushStackElement()
  // The steps count characters, and a line end may be one or two.
  const { CRLF, LF } = monaco.editor.EndOfLineSequence
  to.setEOL(from.getEOL() === '\r\n' ? CRLF : LF)
  const inside = to as Model & Inside
  const { _undoRedoService: steps } = inside
  const { past, future } = steps.getElements(from.uri)
  // Of an earlier file of that name.
  steps.removeElements(to.uri)
  for (const step of [...past, ...future.toReversed()]) {
    step.setModel(to)
    steps.pushElement(step)
  }
  // The text is without these already.
  const deaf = { uri: to.uri, _applyUndo() {} }
  for (const step of future) {
    step.setModel(deaf)
    steps.undo(to.uri)
    step.setModel(to)
  }
  inside._overwriteVersionId(from.getVersionId())
  inside._overwriteAlternativeVersionId(from.getAlternativeVersionId())
}
