/** Credits and token counts as the user reads them. */

const isAmount = (value: number) => Number.isFinite(value) && value > 0

export function formatCredits(credits: number): string {
  if (!isAmount(credits)) return '0'
  return credits < 0.01 ? '<0.01' : String(Number(credits.toFixed(2)))
}

/** For a model's rate, which may be very small. */
export const formatCreditsPrecise = (credits: number): string =>
  isAmount(credits) ? String(Number(credits.toFixed(3))) : '0'

/** Under a reply: 999, 1k, 1.2k. */
export const formatUsageCount = (tokens: number): string =>
  tokens < 1000 ? String(tokens) : `${Number((tokens / 1000).toFixed(1))}k`

/** In the context ring: 999, 1.0K, 1.2K. */
export function formatTokenCount(tokens: number): string {
  if (!isAmount(tokens)) return '0'
  return tokens < 1000 ? String(Math.round(tokens)) : `${(tokens / 1000).toFixed(1)}K`
}
