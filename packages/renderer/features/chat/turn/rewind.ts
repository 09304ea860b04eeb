/** Goes back to before one of the user's messages: in the conversation, in the files, or in both. */
import { errorText } from '@larkspan/core/result.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { editorStore } from '../../editor/editorStore.ts'
import {
  aiStore,
  changeMessages,
  type FileResults,
  idsOf,
  isRequest,
  NO_STEPS,
  type RewindBarrier,
} from '../aiStore.ts'
import { autoSaveSession, saverOfLeftSession } from '../autoSaveSession.ts'
import { clearComposer, composerStore, takeBackDraft, takeBackUnsent } from '../composer/composerStore.ts'
import { mayChange } from './otherProject.ts'
import { whileStopped } from './sendMessage.ts'
import { standingTurns } from './standingTurns.ts'
import { type RewindRequest, turnStore } from './turnStore.ts'
import { settledRequests, undoStepsBefore, undoStepsOf, undoStepsSoFar } from './undoSteps.ts'
import { pathsOf, reportIncompleteRedo, type UndoScope } from './undoTurn.ts'
import { draftOf } from './userMessageOf.ts'

const NO_FILES: FileResults = { reverted: [], skipped: [] }

/** Asks the user how far the rewind is to reach. */
export function openRewind(target: DisplayMessage): Promise<void> {
  return whileStopped(async () => turnStore.setState({ rewind: await reachOf(target) }))
}

/** The user may send and delete messages while the card is open, which tells what would go. */
export function followRewind(): () => void {
  return aiStore.subscribe(async (now, before) => {
    const { rewind } = turnStore.getState()
    const isSame =
      now.chatMessages.length === before.chatMessages.length && now.undoStack === before.undoStack
    if (!rewind || isSame) return
    const reach = await reachOf(rewind.target)
    if (turnStore.getState().rewind?.target === rewind.target) turnStore.setState({ rewind: reach })
  })
}

export function closeRewind(): void {
  turnStore.setState({ rewind: undefined })
}

export function applyRewind({ target }: RewindRequest, scope: UndoScope): Promise<void> {
  return whileStopped(async () => {
    const { currentSessionId, chatMessages } = aiStore.getState()
    const removed = messagesFrom(target)
    if (!currentSessionId || removed.length === 0) return
    const removedChat = scope === 'code' ? [] : removed
    const kept = chatMessages.slice(0, chatMessages.length - removedChat.length)
    const saveLeft = saverOfLeftSession()
    // The target itself may have been a mere question.
    const batches = scope === 'conversation' ? [] : await batchesSince(removed)
    const [first] = batches
    const { reverted, skipped } = first
      ? await bridge.ai.rewindCode(currentSessionId, first.userMessageId)
      : NO_FILES
    if (chatMessages !== aiStore.getState().chatMessages) {
      const chatId = kept.length > 0 ? currentSessionId : undefined
      if (scope === 'both') takeBackUnsent([{ ...draftOf(target), chatId }])
      return saveLeft(kept)
    }

    const takenBackIds = batches.map(({ userMessageId }) => userMessageId)
    const undoStack = undoStepsBefore(target)
    aiStore.setState({
      rewindBarrier: { removedChat, keptIds: idsOf(kept), undoStack, takenBackIds, reverted, skipped },
    })
    turnStore.setState({ error: undefined, undoNotice: undefined })
    if (scope === 'code') return
    takeBackDraft(draftOf(target), { chatId: currentSessionId })
    changeMessages(kept, NO_STEPS)
    void autoSaveSession({ allowEmpty: true })
  })
    .catch(reportFailure)
    .finally(closeRewind)
}

/** What the user has sent since the rewind moves behind the restored messages. */
export function restoreRewind(): Promise<void> {
  return whileStopped(async () => {
    const { currentSessionId, chatMessages: chatBefore, rewindBarrier } = aiStore.getState()
    if (!rewindBarrier) return
    const { removedChat, takenBackIds = [], isOfCheckpoint, reverted } = rewindBarrier
    if (!isOfCheckpoint && !(await mayChange(pathsOf(rewindBarrier)))) return
    const saveLeft = saverOfLeftSession()
    if (isOfCheckpoint) {
      if (!(await areOnDisk(takenBackIds))) showToast(t('ai.rewind.filesOfCheckpoint'))
    } else if (reverted.length > 0) {
      // Without files of its own it would replay an earlier rewind's.
      const files = await bridge.ai.redoRewind(currentSessionId ?? '')
      if (files.reason !== 'no-range') reportIncompleteRedo(files)
      // A restored checkpoint may have brought them back.
      else if (!(await areOnDisk(takenBackIds))) showToast(t('ai.rewind.filesGone'))
    }
    const settled = await settledRequests(currentSessionId ?? '')
    if (rewindBarrier !== aiStore.getState().rewindBarrier)
      return saveLeft(withRemoved(chatBefore, rewindBarrier))
    const restored = withRemoved(aiStore.getState().chatMessages, rewindBarrier)
    // The steps so far would drop the restored messages again.
    const steps = removedChat.length > 0 && { undoStack: undoStepsOf(restored, settled), redoStack: [] }
    changeMessages(restored, { ...steps, rewindBarrier: null })
    // The request is back in the chat; Enter would send it a second time.
    if (composerStore.getState().text === removedChat[0]?.content) clearComposer()
    void autoSaveSession()
    turnStore.setState({ undoNotice: undefined, cardOf: restored.findLast(isRequest)?.id })
  }).catch(reportFailure)
}

export function clearRewindBarrier(): void {
  aiStore.setState({ undoStack: undoStepsSoFar(), rewindBarrier: null })
}

function withRemoved(chat: DisplayMessage[], { removedChat, keptIds }: RewindBarrier): DisplayMessage[] {
  // Some of the messages before them may have been deleted since.
  const place = chat.findLastIndex(({ id }) => keptIds.includes(id)) + 1
  return chat.toSpliced(place, 0, ...removedChat)
}

/** Nothing for a message that has left the chat. */
async function reachOf(target: DisplayMessage): Promise<RewindRequest | undefined> {
  const removed = messagesFrom(target)
  const batches = (await batchesSince(removed).catch(ignoreFailure)) ?? []
  const settled = (await settledAmong(removed).catch(ignoreFailure)) ?? []
  const isThere = messagesFrom(target).length > 0
  return isThere ? { target, removedCount: removed.length, batches, settled } : undefined
}

async function settledAmong(messages: DisplayMessage[]): Promise<RewindRequest['settled']> {
  const ids = await settledRequests(aiStore.getState().currentSessionId ?? '')
  const settled = messages.filter(({ id }) => ids.includes(id))
  if (settled.length === 0) return []
  const listing = await bridge.git.checkpointList(editorStore.getState().project?.path ?? '')
  const records = listing.ok ? listing.records : []
  return settled.map(({ id, content }) => ({
    text: content,
    hasCheckpoint: records.some(({ userMessageId }) => userMessageId === id),
  }))
}

function messagesFrom(target: DisplayMessage): DisplayMessage[] {
  const { chatMessages } = aiStore.getState()
  const position = chatMessages.findIndex(({ id }) => id === target.id)
  return position < 0 ? [] : chatMessages.slice(position)
}

async function areOnDisk(messageIds: string[]): Promise<boolean> {
  const standing = (await standingTurns()).map(({ userMessageId }) => userMessageId)
  return messageIds.every((id) => standing.includes(id))
}

/** From the first turn of these messages on, also those whose own have left the chat while their files stayed. */
async function batchesSince(messages: DisplayMessage[]) {
  const ids = idsOf(messages)
  const sentAt = messages.find((message) => message.startedAt)?.startedAt ?? Number.POSITIVE_INFINITY
  const batches = await standingTurns()
  const first = batches.findIndex(
    ({ userMessageId, startedAt = 0 }) => ids.includes(userMessageId) || startedAt >= sentAt,
  )
  return first < 0 ? [] : batches.slice(first)
}

function reportFailure(error: unknown): void {
  showToast(t('ai.undo.failed', { msg: errorText(error) }))
}
