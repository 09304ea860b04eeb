/** Offers whole words beside longer ones: Enter after `total += i` would take `import`, and after `pass` a `password`. */
import { type Model, monaco } from './monaco.ts'

const { defaultValue: SEPARATORS } = monaco.editor.EditorOptions.wordSeparators

/** In a small program these stand only once. Behind no `import`, `re` may begin a `result`. */
const KEYWORD = /\b(?:pass|return|break|continue|else|True|False|None|import (?:.*, )?(?:re|os|io|sys|time))$/

/** Monaco offers the other words of a file, and not the one at the caret. Where clangd or the like answers, nobody asks here. */
export function offerTypedWord(): () => void {
  const provider = monaco.languages.registerCompletionItemProvider('*', {
    provideCompletionItems(model, caret) {
      const { word, startColumn } = model.getWordUntilPosition(caret)
      if (!word) return
      const item = {
        label: word,
        insertText: word,
        // The next letter may end the word, and Monaco asks again only whom it owes an entry, even one that fits no name.
        filterText: isWhole(word, model, caret) ? word : '{',
        kind: monaco.languages.CompletionItemKind.Text,
        range: monaco.Range.fromPositions(caret.with(undefined, startColumn), caret),
      }
      return { suggestions: [item], incomplete: true }
    },
  })
  return () => provider.dispose()
}

function isWhole(word: string, model: Model, { lineNumber, column }: monaco.IPosition): boolean {
  if (KEYWORD.test(model.getLineContent(lineNumber).slice(0, column - 1))) return true
  // Chinese has no blanks: in a web page Enter after "小明" would take "小明的主页", the title.
  if (model.getLanguageId() === 'html' && /\p{Script=Han}$/u.test(word)) return true
  // `Queue` is no misspelt `queue`, which may stand in another open file: Monaco offers their words too.
  const files = monaco.editor.getModels().filter((file) => file.getLanguageId() === model.getLanguageId())
  return files.flatMap((file) => file.findMatches(word, false, false, false, SEPARATORS, false, 2)).length > 1
}
