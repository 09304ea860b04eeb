import type { CheckpointView } from '@larkspan/core/git/checkpoint.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { isRequest } from '../../chat/aiStore.ts'

/** How far the chat goes back with the files; or why it cannot, as the end of a text's key. */
type ConversationCut =
  | { ok: true; keepCount: number; removed: number }
  | { ok: false; reason: 'noAnchor' | 'noSession' | 'otherSession' | 'anchorMissing' }

/** The checkpoint's own turn stays, up to the user's next message. */
export function conversationCut(
  messages: DisplayMessage[],
  sessionId: string | null,
  record: CheckpointView,
): ConversationCut {
  if (!record.sessionId || !record.userMessageId) return { ok: false, reason: 'noAnchor' }
  if (!sessionId) return { ok: false, reason: 'noSession' }
  if (sessionId !== record.sessionId) return { ok: false, reason: 'otherSession' }
  const anchor = messages.findIndex(({ id }) => id === record.userMessageId)
  if (anchor < 0) return { ok: false, reason: 'anchorMissing' }
  const next = messages.findIndex((message, index) => index > anchor && isRequest(message))
  const keepCount = next < 0 ? messages.length : next
  return { ok: true, keepCount, removed: messages.length - keepCount }
}
