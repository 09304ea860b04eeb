/** The small language in which a manifest says when a command or a selector applies. */

export interface WhenContext {
  projectType?: string
  activeToolchain?: string | null
}

const NEGATIONS = /^[!\s]*/
const COMPARISON = /^([A-Za-z_]+)\s*(!=|==|=)\s*(.+)$/

/** Alternatives (`||`) of conjunctions (`&&`) of `[!]name` or `[!]name == value`. An empty clause holds. */
export function evaluateWhenClause(expression: string | undefined, context: WhenContext): boolean {
  if (typeof expression !== 'string') return !expression
  return expression.split('||').some((alternative) =>
    alternative
      .split('&&')
      .map((term) => term.trim())
      .every((term) => !term || holds(term, context)),
  )
}

function holds(term: string, context: WhenContext): boolean {
  const [prefix] = NEGATIONS.exec(term)!
  const isNegated = prefix.replace(/\s/g, '').length % 2 === 1
  const claim = term.slice(prefix.length)
  const [, name = claim, operator, written = ''] = COMPARISON.exec(claim) ?? []
  const value = name === 'projectType' || name === 'activeToolchain' ? context[name] : undefined
  // Nothing can be said about a name without a value, and so its negation is false as well.
  if (!value) return false
  const isEqual = value === written.replace(/^['"]|['"]$/g, '')
  return (operator ? isEqual === (operator !== '!=') : true) !== isNegated
}
