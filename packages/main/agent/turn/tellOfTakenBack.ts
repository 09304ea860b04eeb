import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'

const TAKEN_BACK = '[用户后来撤销了上面对文件的改动（全部或部分），以文件现状为准。]'

/** The chat goes on telling of changes that an undo, a review, git or a checkpoint has taken out of the files. */
export function tellOfTakenBack(messages: ChatMessage[]): ChatMessage[] {
  const requests = fileChangeTracker.takenBackRequests()
  return messages.flatMap((message) =>
    message.repliesTo && requests.has(message.repliesTo)
      ? [message, { role: 'user', content: TAKEN_BACK }]
      : message,
  )
}
