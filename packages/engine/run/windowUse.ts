/** How full the model's window is. */
import { estimateMessages, estimateTools } from '@larkspan/core/agent/estimateTokens.ts'
import type { Run } from './Run.ts'

/** Above this share of the budget old outputs are pruned, long before a fold is needed. */
export const PROACTIVE_SHARE = 0.65
export const PRESSURE_SHARE = 0.9

/** Of the budget, with the tools, which no message shows. 0 where nothing is ever left out. */
export function usedShare({ msgs, activeToolDefs, maxContextTokens }: Run): number {
  return maxContextTokens && (estimateMessages(msgs) + estimateTools(activeToolDefs)) / maxContextTokens
}
