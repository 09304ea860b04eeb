/** Offers whole words beside longer ones: Enter after `total += i` would take `import`, and after `pass` a `password`. */
import { monaco } from './monaco.ts'

const { defaultValue: SEPARATORS } = monaco.editor.EditorOptions.wordSeparators

/** Monaco offers the other words of a file, and not the one at the caret. Where clangd or the like answers, nobody asks here. */
export function offerTypedWord(): () => void {
  const provider = monaco.languages.registerCompletionItemProvider('*', {
    provideCompletionItems(model, { lineNumber, column }) {
      const { word, startColumn } = model.getWordUntilPosition({ lineNumber, column })
      const count = (text: string) => model.findMatches(text, false, false, true, SEPARATORS, false, 2).length
      const words = new Set<string>()
      // Chinese has no blanks: in a web page Enter after "小明" would take "小明的主页", the title.
      const isProse = model.getLanguageId() === 'html' && /\p{Script=Han}$/u.test(word)
      if (isProse || count(word) > 1) words.add(word)
      // In a small program these stand only once.
      for (const keyword of ['pass', 'return']) {
        const isLonger = new RegExp(`\\b${keyword}\\w`, 'i').test(model.getValue())
        if (isLonger && (word === keyword || !count(keyword))) words.add(keyword)
      }
      const range = new monaco.Range(lineNumber, startColumn, lineNumber, column)
      const kind = monaco.languages.CompletionItemKind.Text
      return { suggestions: [...words].map((label) => ({ label, insertText: label, kind, range })) }
    },
  })
  return () => provider.dispose()
}
