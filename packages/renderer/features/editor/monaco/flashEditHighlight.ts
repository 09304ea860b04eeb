/** Tints changed lines for two seconds, so that the user sees where the text moved. */
import type { Highlight } from '../planBufferEdit.ts'
import { type Model, monaco } from './monaco.ts'

const SHOW_MS = 1600
const FADE_MS = 400

let clearCurrent: (() => void) | undefined

/** There is one highlight at a time: a new one ends the one before. */
export function flashEditHighlight(model: Model, { startLine, endLine, kind }: Highlight): void {
  clearCurrent?.()
  if (endLine > model.getLineCount()) return
  const range = new monaco.Range(startLine, 1, endLine, model.getLineMaxColumn(endLine))
  let decorations: string[] = []
  const tint = (className?: string) => {
    if (model.isDisposed()) return
    const next = className ? [{ range, options: { isWholeLine: true, className } }] : []
    decorations = model.deltaDecorations(decorations, next)
  }
  tint(`ai-edit-${kind}`)
  const timers = [
    setTimeout(() => tint(`ai-edit-${kind} ai-edit-fade`), SHOW_MS),
    setTimeout(() => clearCurrent?.(), SHOW_MS + FADE_MS),
  ]
  clearCurrent = () => {
    timers.forEach(clearTimeout)
    tint()
    clearCurrent = undefined
  }
}
