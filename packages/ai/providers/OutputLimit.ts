/** The `max_tokens` of a request: what the model allows, what the window leaves, and what the service has taught us. */

import { estimateMessages, estimateTools } from '@larkspan/core/agent/estimateTokens.ts'
import { fieldsOf, firstText, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { knownContextWindow, maxOutputOf } from '@larkspan/core/models/modelSpecs.ts'
import type { ChatMessage, ToolDef } from '@larkspan/core/types/chat.ts'
import type { AIProviderConfig, RequestFields } from '@larkspan/core/types/provider.ts'

export const DEFAULT_MAX_TOKENS = 32_768
const MIN_MAX_TOKENS = 1024
/** The share of the window that is left free, because the prompt's size is only an estimate. */
const WINDOW_MARGIN = 0.02

/** The configured limit, else the model's published one, else the default. */
export function resolveMaxTokens({ maxTokens, model }: Partial<AIProviderConfig>): number {
  const configured = Number(maxTokens)
  return Number.isFinite(configured) && configured > 0
    ? configured
    : (maxOutputOf(model) ?? DEFAULT_MAX_TOKENS)
}

/** Services count the prompt and the output limit together against the window. */
export function fitMaxTokens(
  { maxTokens, model }: AIProviderConfig,
  messages: readonly ChatMessage[],
  tools: readonly ToolDef[],
): number {
  const window = knownContextWindow(model)
  if (!window) return maxTokens
  const room = window - estimateMessages(messages) - estimateTools(tools)
  if (maxTokens <= room) return maxTokens
  return Math.min(maxTokens, Math.max(MIN_MAX_TOKENS, Math.floor(room - window * WINDOW_MARGIN)))
}

/** What one service has said about the field in its refusals. */
export class OutputLimit {
  #field: 'max_tokens' | 'max_completion_tokens' | undefined = 'max_tokens'
  #ceiling = Infinity
  readonly #isRequired: boolean

  /** A protocol that requires the field knows it under one name only. */
  constructor({ isRequired }: { isRequired: boolean }) {
    this.#isRequired = isRequired
  }

  /** The field to send for a wanted limit; none when the service takes none. */
  fields(wanted: number): RequestFields {
    return this.#field ? { [this.#field]: Math.min(wanted, this.#ceiling) } : {}
  }

  /** Learns from the body of a 400 answer what `fields` gives from then on. */
  learn(refusal: string, wanted: number): void {
    const message = firstText(fieldsOf(fieldsOf(parseJson(refusal)).error).message, refusal)
    // The numbers in a complaint about the window are the prompt's, and say nothing about the next request.
    const isAboutWindow = /context/i.test(message)
    // Local servers refuse a limit as large as their window without naming the field.
    const isAboutLimit =
      /max_(?:completion_)?tokens/.test(message) || (isAboutWindow && /completion|output/i.test(message))
    if (!isAboutLimit) return
    const wantsNewName =
      !isAboutWindow && /\bmax_tokens\b/.test(message) && message.includes('max_completion_tokens')
    const ceiling = isAboutWindow ? undefined : largestLimitBelow(wanted, message)

    if (wantsNewName && !this.#isRequired) this.#field = 'max_completion_tokens'
    else if (ceiling) this.#ceiling = ceiling
    else if (!this.#isRequired) this.#field = undefined
  }
}

function largestLimitBelow(wanted: number, message: string): number | undefined {
  const numbers = message.match(/(?<![\w.-])\d+(?![\w-])/g)?.map(Number) ?? []
  return numbers.filter((limit) => limit >= MIN_MAX_TOKENS && limit < wanted).sort((a, b) => b - a)[0]
}
