import type { ChatMessage } from '@larkspan/core/types/chat.ts'

/** What the user asked last; empty when they have said nothing. */
export const lastUserContent = (messages: readonly ChatMessage[]): string =>
  messages.findLast(({ role }) => role === 'user')?.content ?? ''
