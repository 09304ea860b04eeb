/** Tints changed lines for two seconds, so that the user sees where the text moved. */
import type { Highlight } from '../planBufferEdit.ts'
import { type Model, monaco } from './monaco.ts'

const SHOW_MS = 1600
const FADE_MS = 400

let clearCurrent: (() => void) | undefined

/** One change is shown at a time: a new one ends the one before. */
export function flashEditHighlight(model: Model, highlights: Highlight[]): void {
  clearCurrent?.()
  const shown = highlights.filter(({ endLine }) => endLine <= model.getLineCount())
  let decorations: string[] = []
  const tint = (lines: Highlight[], fade = '') => {
    if (model.isDisposed()) return
    const next = lines.map(({ startLine, endLine, kind }) => ({
      range: new monaco.Range(startLine, 1, endLine, 1),
      options: { isWholeLine: true, className: `ai-edit-${kind}${fade}` },
    }))
    decorations = model.deltaDecorations(decorations, next)
  }
  tint(shown)
  const timers = [
    setTimeout(() => tint(shown, ' ai-edit-fade'), SHOW_MS),
    setTimeout(() => clearCurrent?.(), SHOW_MS + FADE_MS),
  ]
  clearCurrent = () => {
    timers.forEach(clearTimeout)
    tint([])
    clearCurrent = undefined
  }
}
