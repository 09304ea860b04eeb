/** Credits and token counts as the user reads them. */
import type { TokenUsage } from '@larkspan/core/types/chat.ts'

const isAmount = (value: number) => Number.isFinite(value) && value > 0

export function formatCredits(credits: number): string {
  if (!isAmount(credits)) return '0'
  return credits < 0.01 ? '<0.01' : String(Number(credits.toFixed(2)))
}

/** For a model's rate, which may be very small. */
export const formatCreditsPrecise = (credits: number): string =>
  isAmount(credits) ? String(Number(credits.toFixed(3))) : '0'

/** All that was sent. Anthropic counts what its cache holds beside the prompt, the other services within it. */
export function inputTokensOf(usage: TokenUsage): number {
  const { promptTokens, cacheReadTokens, cacheCreationTokens, cacheReadInPromptTokens } = usage
  return cacheReadInPromptTokens ? promptTokens : promptTokens + cacheReadTokens + cacheCreationTokens
}

/** Under a reply: 999, 1k, 1.2k. */
export const formatUsageCount = (tokens: number): string =>
  tokens < 1000 ? String(tokens) : `${Number((tokens / 1000).toFixed(1))}k`

/** In the context ring: 999, 1.0K, 1.2K. */
export function formatTokenCount(tokens: number): string {
  if (!isAmount(tokens)) return '0'
  return tokens < 1000 ? String(Math.round(tokens)) : `${(tokens / 1000).toFixed(1)}K`
}
