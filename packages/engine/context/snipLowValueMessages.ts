/** The cheapest way to shorten a conversation: dropping the tool calls that gave nothing. */
import type { ChatMessage } from '@larkspan/core/types/chat.ts'

/** What the model is given in place of an empty result. */
export const EMPTY_TOOL_RESULT = '(工具执行完成，无输出)'

/**
 * A call and its result always go together. The newest calls stay: the model has not seen their results yet, and
 * without any sign of a call it would make it again.
 */
export function snipLowValueMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  const newest = messages.findLastIndex(({ tool_calls }) => tool_calls?.length)
  const kept: ChatMessage[] = []
  // Some services count their ids anew in each answer, so an id holds only until the next assistant message.
  let snippedIds = new Set<string | undefined>()
  for (const [index, message] of messages.entries()) {
    if (message.role === 'assistant') {
      snippedIds = new Set(index < newest ? idsOfEmptyResults(messages, index) : [])
      kept.push(...withoutCalls(message, snippedIds))
    } else if (!snippedIds.has(message.tool_call_id)) kept.push(message)
  }
  return kept
}

function idsOfEmptyResults(messages: readonly ChatMessage[], callerIndex: number): string[] {
  const ids: string[] = []
  for (let index = callerIndex + 1; index < messages.length; index++) {
    const { role, content, tool_call_id } = messages[index]!
    if (role === 'assistant') break
    if (tool_call_id && ['', EMPTY_TOOL_RESULT].includes(content?.trim() ?? '')) ids.push(tool_call_id)
  }
  return ids
}

function withoutCalls(message: ChatMessage, ids: Set<string | undefined>): ChatMessage[] {
  if (ids.size === 0) return [message]
  const { tool_calls = [], ...rest } = message
  const remaining = tool_calls.filter(({ id }) => !ids.has(id))
  if (remaining.length > 0) return [{ ...rest, tool_calls: remaining }]
  return rest.content?.trim() ? [rest] : []
}
