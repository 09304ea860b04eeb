/**
 * Whoever types a call to its end types its last bracket, too. Monaco types over the one that it has put there, but forgets it
 * as soon as the call goes over several lines, as callbacks do.
 */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bracketPairsOf } from './bracketPairsOf.ts'
import { type Editor, type Model, monaco } from './monaco.ts'

/** Monaco's own, of which its types say nothing. */
interface Typing extends Editor {
  onWillType(listener: (text: string) => void): monaco.IDisposable
  onWillPaste(listener: (pasted: { text: string }) => void): monaco.IDisposable
}

export function typeOverBrackets(editor: Editor): () => void {
  const prepare = (text: string) => {
    const model = editor.getModel()!
    const carets = editor.getSelections()!.map((selection) => selection.getPosition())
    for (const caret of carets) keepPairs(model, caret, text.includes('\n'))
    const isOver = carets.every((caret) => isPutThere(model, caret))
    editor.updateOptions({ autoClosingOvertype: isOver ? 'always' : 'auto' })
  }
  const { onWillType, onWillPaste } = editor as Typing
  const listenings = [onWillType(prepare), onWillPaste(({ text }) => prepare(text))]
  return joinStops(...listenings.map((listening) => () => listening.dispose()))
}

/** Monaco takes its marks away at a line break. Ours stay in the text until something is typed right behind the call. */
function keepPairs(model: Model, caret: monaco.Position, isBroken: boolean): void {
  const pairs = findPairs(model, caret)
  const isOpen = ({ range }: monaco.editor.IModelDecoration) => caret.isBefore(range.getEndPosition())
  const old = pairs.filter((pair) => isBroken || !isOpen(pair)).map(({ id }) => id)
  // Not in one step, or the new marks would get the old names, by which Monaco takes them away.
  if (isBroken) model.deltaDecorations([], pairs.filter(isOpen))
  model.deltaDecorations(old, [])
}

function isPutThere(model: Model, caret: monaco.Position): boolean {
  return findPairs(model, caret).some(({ range }) => {
    const around = bracketPairsOf(model).getBracketPairsInRange(monaco.Range.fromPositions(caret)).toArray()
    const own = around.find((pair) => range.equalsRange(pair.range))
    if (!own?.closingBracketRange?.getStartPosition().equals(caret)) return false
    // While a call that the user puts around it, or around something in it, lacks its own bracket, that one is typed.
    return around.every(
      (pair) => pair.closingBracketRange || pair.openingBracketInfo !== own.openingBracketInfo,
    )
  })
}

/** Monaco marks each pair of brackets that it has closed. */
const findPairs = (model: Model, caret: monaco.Position) =>
  model
    .getDecorationsInRange(monaco.Range.fromPositions(caret))
    .filter(({ options }) => Reflect.get(options, 'description') === 'auto-closed-enclosing')
