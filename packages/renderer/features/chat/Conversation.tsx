/** A chat that has messages, down to the composer. It brings the highlighter along: load it lazily. */
import { type Ref, useEffect, useRef } from 'react'
import { uiStore } from '../../base/state/uiStore.ts'
import { aiStore } from './aiStore.ts'
import { ChangesCard } from './cards/ChangesCard.tsx'
import { TurnCards } from './cards/TurnCards.tsx'
import { FindBar } from './messages/FindBar.tsx'
import { findStore } from './messages/findStore.ts'
import { MessageList, type MessageListHandle } from './messages/MessageList.tsx'
import type { MessageActions } from './messages/MessageRow.tsx'
import { changesOnCard, putCardAway, rejectChangeHunk } from './turn/changesReview.ts'
import { deleteMessage, editAndResend, regenerateReply } from './turn/messageActions.ts'
import { openRewind } from './turn/rewind.ts'
import { turnStore } from './turn/turnStore.ts'
import { undoTurn } from './turn/undoTurn.ts'

const ACTIONS: MessageActions = {
  rewind: openRewind,
  edit: editAndResend,
  regenerate: regenerateReply,
  delete: deleteMessage,
}

export function Conversation() {
  const list = useRef<MessageListHandle>(null)
  const isFinding = findStore((state) => state.requestCount > 0)
  useEffect(() => () => findStore.setState({ requestCount: 0 }), [])
  return (
    <>
      {isFinding && <FindBar onReveal={(id) => list.current?.reveal(id)} />}
      <Messages ref={list} />
      <TurnCards />
    </>
  )
}

/** By itself, since it is drawn anew with every frame of a growing reply. */
function Messages({ ref }: { ref: Ref<MessageListHandle> }) {
  const messages = aiStore((state) => state.chatMessages)
  const liveReplyId = turnStore((state) => state.running?.replyId)
  const isStalled = turnStore((state) => state.isStalled)
  const hasErrorCard = turnStore((state) => state.error !== undefined)
  return (
    <MessageList
      ref={ref}
      messages={messages}
      liveReplyId={liveReplyId}
      isStalled={isStalled}
      hasErrorCard={hasErrorCard}
      actions={ACTIONS}
    >
      <Changes />
    </MessageList>
  )
}

function Changes() {
  const canUndo = aiStore((state) => state.undoStack.length > 0)
  const messages = aiStore((state) => state.chatMessages)
  const files = changesOnCard(turnStore(), messages)
  return (
    files.length > 0 && (
      <ChangesCard
        files={files}
        canUndo={canUndo}
        onRejectHunk={rejectChangeHunk}
        onKeepAll={putCardAway}
        onOpenGit={() => uiStore.getState().setLeftPanelTab('git')}
        onUndo={() => undoTurn()}
      />
    )
  )
}
