/** What the buttons of a message do. Each stops a running turn first. */
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { aiStore, changeMessages, isRequest, NO_STEPS } from '../aiStore.ts'
import { autoSaveSession } from '../autoSaveSession.ts'
import { takeBackDraft } from '../composer/composerStore.ts'
import { newMessageId } from '../ids.ts'
import { sendInPlaceOf, whileStopped } from './sendMessage.ts'
import { turnStore } from './turnStore.ts'
import { draftOf } from './userMessageOf.ts'

/** Sends the last request once more, in place of itself and its reply. */
export async function retryLastMessage(): Promise<void> {
  const request = aiStore.getState().chatMessages.findLast(isRequest)
  if (request) await sendInPlaceOf(request.id, { ...request, id: newMessageId() })
}

export function editAndResend(message: DisplayMessage): Promise<void> {
  return whileStopped(() => takeBackDraft(draftOf(message), message.id))
}

export function deleteMessage({ id }: DisplayMessage): Promise<void> {
  return whileStopped(() => {
    const { chatMessages } = aiStore.getState()
    // A retry would send the request before it.
    if (chatMessages.findLast(isRequest)?.id === id) turnStore.setState({ error: undefined })
    const kept = chatMessages.filter((message) => message.id !== id)
    changeMessages(kept, NO_STEPS)
    turnStore.setState({ undoNotice: undefined, review: undefined })
    void autoSaveSession({ allowEmpty: true })
  })
}
