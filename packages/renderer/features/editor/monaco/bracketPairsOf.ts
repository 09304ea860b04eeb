/** Monaco's own knowledge of a text's brackets, of which its types say nothing. */
import type { Model, monaco } from './monaco.ts'

interface BracketPairs {
  findMatchingBracketUp(bracket: string, from: monaco.IPosition, maxMs: number): monaco.Range | null
  getBracketPairsInRange(range: monaco.Range): { toArray(): Pair[] }
}
interface Pair {
  range: monaco.Range
  closingBracketRange?: monaco.Range
}

export const bracketPairsOf = (model: Model): BracketPairs => Reflect.get(model, 'bracketPairs')
