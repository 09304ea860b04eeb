/** Edits of single messages of a saved chat. */
import type { SavedMessage, SessionRevisionOp } from '@larkspan/core/types/conversation.ts'
import { reviseSession, sessionStoreReady } from '@larkspan/engine/sessions/sessionStore.ts'
import { say } from '../../base/say.ts'
import { readSessionFile, writeSessionFile } from './sessionFiles.ts'

/** In the store, or else in the file. Throws when neither can take them. */
export function reviseChatSession(id: string, ops: SessionRevisionOp[]): void {
  if (ops.length > 0 && sessionStoreReady()) {
    reviseSession(id, ops)
    return
  }
  const file = ops.length > 0 && readSessionFile(id)
  if (!file) throw new Error(say('session.cannotRevise'))
  writeSessionFile({ ...file, messages: ops.reduce(revise, file.messages) })
}

function revise(messages: SavedMessage[], op: SessionRevisionOp): SavedMessage[] {
  switch (op.type) {
    case 'replace_all':
      return op.messages
    case 'delete_range':
      return messages.filter((_, seq) => seq < op.fromSeq || seq > (op.toSeq ?? op.fromSeq))
    case 'insert':
      return messages.toSpliced(op.atSeq + 1, 0, ...op.messages)
    case 'update':
      return messages.map((message, seq) => (seq === op.seq ? op.message : message))
  }
}
