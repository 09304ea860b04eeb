import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'

/** What the user asked for last, in their own words: neither a summary nor a request to go on. */
export const lastOwnRequest = (chat: readonly DisplayMessage[]): DisplayMessage | undefined =>
  chat.findLast(({ role, _isSummary, goesOn }) => role === 'user' && !_isSummary && !goesOn)
