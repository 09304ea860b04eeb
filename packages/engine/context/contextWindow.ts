/** How much a model can take in, and how much of that a request uses. */

import { estimateMessages, estimateTokens, estimateTools } from '@larkspan/core/agent/estimateTokens.ts'
import {
  inputBudgetOf,
  knownContextWindow,
  MODEL_SPECS,
  type OwnModel,
} from '@larkspan/core/models/modelSpecs.ts'
import type { ChatMessage, ToolDef } from '@larkspan/core/types/chat.ts'
import type { ContextUsage } from '@larkspan/core/types/conversation.ts'

/** The default input budget, and the window of a model that nothing describes. */
export const CONTEXT_BUDGET = 30_000
const OUTPUT_RESERVE_SHARE = 0.1
const MAX_OUTPUT_RESERVE = 40_000
/** So many input budgets may be spent on one turn of a listed model. */
const WINDOWS_PER_TURN = 3

export interface ContextUsageInput {
  systemStatic?: string
  systemDynamic?: string
  /** Stands word for word inside the system prompt. */
  skillsBlockText?: string
  toolDefs?: ToolDef[]
  mcpToolDefs?: ToolDef[]
  messages?: ChatMessage[]
  max?: number
}

const warnedUnknown = new Set<string>()

export function contextWindowOf(modelLabel = '', own?: OwnModel): number {
  const window = knownContextWindow(modelLabel, own)
  if (!window && modelLabel && !warnedUnknown.has(modelLabel.toLowerCase())) {
    warnedUnknown.add(modelLabel.toLowerCase())
    console.warn(
      `[context] 模型「${modelLabel}」未收录规格 → 按 ${CONTEXT_BUDGET} 保守处理（请核对官方窗口并补进 packages/core/models/modelSpecs.ts）`,
    )
  }
  return window ?? CONTEXT_BUDGET
}

/** The input budget: the window less a reserve for the answer, and never more than the service takes. */
export function effectiveContextWindow(modelLabel?: string, own?: OwnModel): number {
  const window = contextWindowOf(modelLabel, own)
  if (window === CONTEXT_BUDGET) return window
  const reserve = Math.min(Math.floor(window * OUTPUT_RESERVE_SHARE), MAX_OUTPUT_RESERVE)
  return Math.min(window - reserve, inputBudgetOf(modelLabel, own) ?? window)
}

/** The tokens that a whole turn may spend. The window of a model that was entered by hand says nothing of that. */
export function turnTokenLimit(modelLabel: string): number | undefined {
  return Object.hasOwn(MODEL_SPECS, modelLabel)
    ? WINDOWS_PER_TURN * effectiveContextWindow(modelLabel)
    : undefined
}

export function estimateContextUsage(input: ContextUsageInput): ContextUsage {
  const { systemStatic = '', systemDynamic = '', skillsBlockText = '' } = input
  const skills = estimateTokens(skillsBlockText)
  const categories = {
    systemPrompt: Math.max(0, estimateTokens(systemStatic) + estimateTokens(systemDynamic) - skills),
    tools: estimateTools(input.toolDefs),
    mcp: estimateTools(input.mcpToolDefs),
    conversation: estimateMessages(input.messages),
    skills,
  }
  const total = Object.values(categories).reduce((sum, tokens) => sum + tokens)
  const max = Math.max(0, input.max ?? 0)
  return { total, max, remaining: Math.max(0, max - total), categories }
}
