/** The conversation as OpenAI-compatible services accept it. Each rule here is some service's refusal. */
import type { ChatMessage } from '@larkspan/core/types/chat.ts'

export interface MessageRules {
  /** With thinking on, these services refuse a chat in which an assistant message lacks its reasoning. */
  needsReasoning: boolean
  /** Local servers refuse a later system message, or drop it without a word. */
  hasOneSystemMessage: boolean
}

export function toChatCompletionMessages(all: readonly ChatMessage[], rules: MessageRules): ChatMessage[] {
  const messages = cleanOutboundMessages(all)
  const firstOther = messages.findIndex(({ role }) => role !== 'system')
  const adapted = messages.map((message, index): ChatMessage => {
    if (message.role === 'assistant' && rules.needsReasoning)
      return { ...message, reasoning_content: message.reasoning_content || ' ' }
    const isLateSystem = message.role === 'system' && firstOther >= 0 && index > firstOther
    return isLateSystem && rules.hasOneSystemMessage ? { ...message, role: 'user' } : message
  })
  // Strict services refuse two user messages in a row, which a request that was stopped or failed leaves behind.
  return joinNeighbours(adapted, rules.hasOneSystemMessage ? ['user', 'system'] : ['user'])
}

/** Only what the protocol defines: strict services refuse the engine's marks, and every other key they do not know. */
export function cleanOutboundMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages
    .filter(saysSomething)
    .map(({ role, content, tool_calls, tool_call_id, reasoning_content }) => ({
      role,
      content,
      tool_calls,
      tool_call_id,
      reasoning_content,
    }))
}

/** One empty answer in the history would have every later request refused. */
const saysSomething = ({ role, content, tool_calls }: ChatMessage): boolean =>
  role !== 'assistant' || Boolean(content?.trim() || tool_calls?.length)

function joinNeighbours(messages: ChatMessage[], roles: ChatMessage['role'][]): ChatMessage[] {
  const joined: ChatMessage[] = []
  for (const message of messages) {
    const { role } = message
    const last = joined.at(-1)
    if (last?.role !== role || !roles.includes(role)) joined.push(message)
    else joined[joined.length - 1] = { role, content: `${last.content ?? ''}\n\n${message.content ?? ''}` }
  }
  return joined
}
