import type { ChatMessage } from '@larkspan/core/types/chat.ts'

/** What the user asked last, in their own words; empty when they have said nothing. */
export function lastUserContent(messages: readonly ChatMessage[]): string {
  const last = messages.findLastIndex(({ role }) => role === 'user')
  return (messages[last]?.goesOn ? brokenTask(messages, last) : messages[last]?.content) ?? ''
}

/** The request whose work the one at `position` takes up. What was typed during that work stands between the two. */
export function brokenTask(messages: readonly ChatMessage[], position: number): string {
  const before = messages.slice(0, position)
  const reply = before.findLastIndex(({ role }) => role === 'assistant')
  const task = before.findLast(
    ({ role, goesOn, typedAfter }, index) =>
      role === 'user' && !goesOn && (typedAfter === undefined || index < reply),
  )
  return task?.content ?? ''
}
