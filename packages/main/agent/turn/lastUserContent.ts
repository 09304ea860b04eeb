import type { ChatMessage } from '@larkspan/core/types/chat.ts'

/** What the user asked last, in their own words; empty when they have said nothing. */
export function lastUserContent(messages: readonly ChatMessage[]): string {
  const last = messages.findLastIndex(({ role }) => role === 'user')
  return (messages[last]?.goesOn ? brokenTask(messages, last) : messages[last]?.content) ?? ''
}

/** The request whose work the one at `position` takes up. What was typed during that work stands between the two. */
export function brokenTask(messages: readonly ChatMessage[], position: number): string {
  const reply = messages.findLastIndex(({ role }, index) => role === 'assistant' && index < position)
  const task = messages.slice(0, reply + 1).findLast(({ role, goesOn }) => role === 'user' && !goesOn)
  return task?.content ?? ''
}
