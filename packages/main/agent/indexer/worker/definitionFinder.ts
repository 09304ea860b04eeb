/** Finding the definitions in a source text. The parser and each grammar are loaded when first needed, and kept. */
import { fileURLToPath } from 'node:url'
import { Language, Parser, Query } from 'web-tree-sitter'
import type { Grammar } from './grammars.ts'
import type { Definition } from './SymbolIndex.ts'

/** While a file is parsed, no search is answered. */
const PARSE_LIMIT_MS = 3000

type Finder = (source: string) => Definition[]

const finders = new Map<Grammar, Promise<Finder>>()
let runtime: Promise<void> | undefined

/** Rejects when the grammar cannot be loaded; the finder throws for a text that takes too long. */
export const definitionFinder = (grammar: Grammar): Promise<Finder> =>
  finders.getOrInsertComputed(grammar, load)

async function load({ wasm, patterns }: Grammar): Promise<Finder> {
  await (runtime ??= Parser.init())
  const language = await Language.load(fileURLToPath(import.meta.resolve(wasm)))
  const parser = new Parser().setLanguage(language)
  const query = new Query(language, patterns.map(([, pattern]) => pattern).join('\n'))

  return (source) => {
    const deadline = performance.now() + PARSE_LIMIT_MS
    const inTime = { progressCallback: () => performance.now() > deadline }
    // A parser that was interrupted would go on with its old text.
    parser.reset()
    const tree = parser.parse(source, null, inTime)
    if (!tree) throw new Error('parsing took too long')
    try {
      return query.matches(tree.rootNode, inTime).flatMap(({ patternIndex, captures: [capture] }) => {
        const name = capture?.node.text.trim()
        if (!capture || !name) return []
        return { name, kind: patterns[patternIndex]![0], line: capture.node.startPosition.row + 1 }
      })
    } finally {
      tree.delete()
    }
  }
}
