/** Which lines of a text fit a model's pattern. It may never return, so it runs in the searching thread only. */
import type { SearchRequest } from './protocol.ts'

const SYNTAX = /[\\^$.*+?()[{|]/g
const LOOK_AROUND = /\(\?<?[=!]/
/** The built-in engine may take time that grows with the square of a text. */
const PIECES = /.{1,1000}/gs

export const linesOf = (text: string): string[] => text.split(/\r?\n/)

/** Letter case does not count. The pattern is always plain text too, and only that when it is no valid expression. */
export async function lineFinder({
  pattern,
  isCareful,
  attempt,
}: SearchRequest): Promise<(text: string) => number[]> {
  const literal = new RegExp(RegExp.escape(pattern), 'i')
  const signs = [...new Set(pattern.match(SYNTAX))]
  const expression = signs.length > 0 ? await expressionOf(pattern, isCareful) : undefined
  let attempts = 0

  function fits(text: string): boolean {
    Atomics.store(attempt, 0, ++attempts)
    // Looking for single characters is many times faster than a second pass that ignores case.
    const doesFit =
      expression?.test(text) || (signs.every((sign) => text.includes(sign)) && literal.test(text))
    Atomics.store(attempt, 0, 0)
    return doesFit
  }

  // A text of several lines is looked for in each line with those after it.
  const height = pattern.split('\n').length
  // One try on a whole text spares cutting most texts into lines. A look-around would see into the next line.
  const triesWholeTexts = !isCareful && height === 1 && !LOOK_AROUND.test(pattern)
  const takesPieces = isCareful && expression instanceof RegExp
  const fitsLine = (line: string) => (takesPieces ? (line.match(PIECES) ?? ['']).some(fits) : fits(line))
  return (text) =>
    triesWholeTexts && !fits(text)
      ? []
      : linesOf(text).flatMap((_, index, lines) =>
          fitsLine(lines.slice(index, index + height).join('\n')) ? index : [],
        )
}

/** The linear engine knows no look-around and no back-reference; such a pattern stays with the built-in one. */
async function expressionOf(pattern: string, isLinear: boolean) {
  const builtIn = ifValid(() => new RegExp(pattern, 'im'))
  if (!builtIn || !isLinear) return builtIn
  const { RE2JS } = await import('re2js')
  return ifValid(() => RE2JS.compile(pattern, RE2JS.CASE_INSENSITIVE)) ?? builtIn
}

function ifValid<Expression>(compile: () => Expression): Expression | undefined {
  try {
    return compile()
  } catch {
    return undefined
  }
}
