/** The client of every OpenAI-compatible service. What differs between them comes from the registry, not from code. */

import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { AIToolChatResponse, ChatMessage, ToolDef } from '@larkspan/core/types/chat.ts'
import type { ProviderSettings, RequestFields, ThinkingLevel } from '@larkspan/core/types/provider.ts'
import { getModelConfig, getProviderEntry } from '../registry/providerRegistry.ts'
import {
  chatCompletionsReader,
  firstChoice,
  readReasoning,
  readToolCall,
} from '../stream/chatCompletionsReader.ts'
import { toToolCall } from '../toolCalls.ts'
import { normalizeUsage } from '../usage.ts'
import { BaseAIProvider, DEFAULT_TIMEOUT_MS, type ModelRequest, type Summary } from './BaseAIProvider.ts'
import { OutputLimit, resolveMaxTokens } from './OutputLimit.ts'

export class GenericProvider extends BaseAIProvider {
  protected readonly chatEndpoint = `${this.config.baseURL}/chat/completions`
  protected readonly outputLimit = new OutputLimit({ isRequired: false })
  protected readonly eventReader = chatCompletionsReader
  #thinkingLevel: ThinkingLevel = 'standard'

  constructor(settings: ProviderSettings) {
    const entry = getProviderEntry(settings.type)
    super({
      type: settings.type,
      apiKey: settings.apiKey ?? '',
      model: settings.model || entry?.defaultModel || '',
      baseURL: settings.baseURL || entry?.baseURL || '',
      maxTokens: resolveMaxTokens(settings),
      timeout: settings.timeout ?? DEFAULT_TIMEOUT_MS,
    })
  }

  /** Applies to the requests that follow. */
  setThinkingLevel(level: ThinkingLevel): void {
    this.#thinkingLevel = level
  }

  getThinkingLevel(): ThinkingLevel {
    return this.#thinkingLevel
  }

  async chatWithTools(
    messages: readonly ChatMessage[],
    tools: readonly ToolDef[],
  ): Promise<AIToolChatResponse> {
    const body = await this.ask(messages, tools, this.config.timeout || DEFAULT_TIMEOUT_MS)
    const message = fieldsOf(firstChoice(body).message)
    const toolCalls = listOf(message.tool_calls).map((call) =>
      toToolCall(readToolCall(fieldsOf(call)), tools),
    )
    const content = this.readContent(body)
    const rest = { reasoning: readReasoning(message) || undefined, usage: normalizeUsage(body.usage) }
    return toolCalls.length > 0 ? { content: content || null, toolCalls, ...rest } : { content, ...rest }
  }

  override async completeForSummary(
    messages: readonly ChatMessage[],
    tools: readonly ToolDef[] = [],
  ): Promise<Summary> {
    if (tools.length === 0) return super.completeForSummary(messages)
    const { content, usage } = await this.chatWithTools(messages, tools)
    return { content: content ?? '', usage }
  }

  protected buildHeaders(): Record<string, string> {
    // Behind some gateways a kept-alive connection never shows the end of a streamed body.
    return {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${this.config.apiKey}`,
      Connection: 'close',
    }
  }

  protected buildRequestBody({ messages, tools, stream }: ModelRequest): RequestFields {
    const body: RequestFields = {
      model: this.config.model,
      messages: joinUserMessages(cleanOutboundMessages(messages)),
      stream,
      ...(stream && { stream_options: { include_usage: true } }),
      ...getProviderEntry(this.type)?.requestParams,
    }
    const levels = getModelConfig(this.type, this.config.model)?.thinkingParams
    for (const [field, value] of Object.entries(levels?.[this.#thinkingLevel] ?? levels?.standard ?? {})) {
      if (value === null) delete body[field]
      else body[field] = value
    }
    // Services refuse an empty list.
    if (tools.length > 0) body.tools = tools.map(toFunctionTool)
    return body
  }

  protected readContent(body: Fields): string {
    return firstText(fieldsOf(firstChoice(body).message).content)
  }
}

/** Only what the protocol defines: strict services refuse the engine's marks, and every other key they do not know. */
export function cleanOutboundMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages.map(({ role, content, tool_calls, tool_call_id, reasoning_content }) => ({
    role,
    content,
    tool_calls,
    tool_call_id,
    reasoning_content,
  }))
}

/** Strict services refuse two in a row, which a request that was stopped or failed leaves behind. */
function joinUserMessages(messages: ChatMessage[]): ChatMessage[] {
  const joined: ChatMessage[] = []
  for (const message of messages) {
    const last = joined.at(-1)
    if (last?.role !== 'user' || message.role !== 'user') joined.push(message)
    else
      joined[joined.length - 1] = {
        role: 'user',
        content: `${last.content ?? ''}\n\n${message.content ?? ''}`,
      }
  }
  return joined
}

function toFunctionTool({ name, description, parameters }: ToolDef) {
  return { type: 'function', function: { name, description, parameters } }
}
