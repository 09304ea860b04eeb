/** The newest messages of a conversation, and the ways to move among them. It takes all from its props. */
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { ArrowDown, ChevronUp } from 'lucide-react'
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { isRequest } from '../aiStore.ts'
import { MessageRail } from './MessageRail.tsx'
import { type MessageActions, MessageRow } from './MessageRow.tsx'
import { useFollowBottom } from './useFollowBottom.ts'

const FIRST_WINDOW = 300
const WINDOW_STEP = 200
/** So many are drawn above a message that was looked for. */
const WINDOW_MARGIN = 20
/** The browser watches each block for whether it is in sight, and lays out the newest two in any case. */
const ROWS_PER_BLOCK = 10
/** So long the browser takes to lay out the blocks that have come near, which moves the rows. */
const SETTLING_FRAMES = 3
const OUTLINE_MS = 1300

export interface MessageListHandle {
  /** Brings a message into view and outlines it for a moment. */
  reveal(id: string): void
}

interface MessageListProps {
  ref?: Ref<MessageListHandle>
  messages: DisplayMessage[]
  /** The reply whose turn is running. Each new one brings the list back to its end. */
  liveReplyId?: string
  isStalled?: boolean
  /** A card says why the last turn failed. */
  hasErrorCard?: boolean
  actions?: MessageActions
  /** Stands under the last message. */
  children?: ReactNode
}

export function MessageList({
  ref,
  messages,
  liveReplyId,
  isStalled,
  hasErrorCard,
  actions,
  children,
}: MessageListProps) {
  const t = useText()
  const list = useRef<HTMLDivElement>(null)
  const twin = useRef<HTMLDivElement>(null)
  const [windowSize, setWindowSize] = useState(FIRST_WINDOW)
  const { isFollowing, setFollowing, followAtEnd } = useFollowBottom(list, twin)
  const [seenCount, setSeenCount] = useState(messages.length)
  if (isFollowing && seenCount !== messages.length) setSeenCount(messages.length)
  useEffect(() => {
    if (liveReplyId) setFollowing(true)
  }, [liveReplyId, setFollowing])

  const drawn = messages.slice(-windowSize)
  const drawnFrom = messages.length - drawn.length
  const blockOf = useBlocks(messages)
  const blocks = Map.groupBy(drawn, ({ id }) => blockOf.get(id)!)
  const rowOf = (id: string) =>
    list.current?.querySelector<HTMLElement>(`[data-message-id="${CSS.escape(id)}"]`)

  /** Not smoothly: rows take their true height only when they come near, and a glide would end beside its goal. */
  function scrollTo(id: string, block: ScrollLogicalPosition) {
    let framesLeft = SETTLING_FRAMES
    const go = () => {
      rowOf(id)?.scrollIntoView({ block })
      followAtEnd() // where there was nowhere to go
      if (framesLeft-- > 0) requestAnimationFrame(go)
    }
    setFollowing(false)
    go()
  }

  function showEarlier() {
    const first = rowOf(drawn[0]!.id)!
    const { top } = first.getBoundingClientRect()
    flushSync(() => setWindowSize(windowSize + WINDOW_STEP))
    list.current!.scrollTop += first.getBoundingClientRect().top - top
  }

  useImperativeHandle(ref, () => ({
    reveal(id) {
      const position = messages.findIndex((message) => message.id === id)
      if (position < 0) return
      const fromEnd = messages.length - position
      if (fromEnd > windowSize) flushSync(() => setWindowSize(fromEnd + WINDOW_MARGIN))
      scrollTo(id, 'center')
      const outlined = rowOf(id)?.querySelector('.message__card') ?? rowOf(id)
      const outline = { outline: '2px solid var(--ai)', outlineOffset: '4px' }
      outlined?.animate([outline, outline], OUTLINE_MS)
    },
  }))

  // Its service may have refused the request to go on at once, and with it the reply that stands before.
  const last = drawn.findLast(({ goesOn }) => !goesOn)
  const newCount = messages.length - seenCount
  return (
    <div className="message-list">
      {/* A click in the text gives it the keys that scroll. */}
      <div ref={list} className="message-list__scroller" tabIndex={-1}>
        <div className="chat__column">
          {drawnFrom > 0 && (
            <Button
              variant="ghost"
              size="sm"
              className="message-list__earlier"
              icon={<ChevronUp />}
              onClick={showEarlier}
            >
              {t('ai.context.showEarlier', { n: drawnFrom })}
            </Button>
          )}
          {[...blocks].map(([number, rows]) => (
            <div key={number} className="message-list__block">
              {rows.map((message) => {
                const isLive = message.id === liveReplyId
                return (
                  <MessageRow
                    key={message.id}
                    message={message}
                    isLast={message === last}
                    isLive={isLive}
                    isStalled={isLive && isStalled}
                    isErrorOnCard={message === last && hasErrorCard}
                    actions={actions}
                  />
                )
              })}
            </div>
          ))}
          {children}
          <div ref={twin} className="message-list__twin" />
        </div>
      </div>
      <MessageRail requests={drawn.filter(isRequest)} list={list} onPick={(id) => scrollTo(id, 'start')} />
      {!isFollowing && (
        <Button
          size="sm"
          className="message-list__jump"
          icon={<ArrowDown />}
          onClick={() => setFollowing(true)}
        >
          {t('ai.scroll.bottom')}
          {newCount > 0 && ` · ${t('ai.scroll.newMessages', { n: newCount })}`}
        </Button>
      )}
    </div>
  )
}

/** A row stays in its block when others go or come: in another one it would lose its focus and what is open in it. */
function useBlocks(messages: DisplayMessage[]): Map<string, number> {
  const [blockOf] = useState(() => new Map<string, number>())
  let block = 0
  let rows = 0
  for (const { id } of messages) {
    const next = blockOf.get(id) ?? (rows < ROWS_PER_BLOCK ? block : block + 1)
    rows = next > block ? 1 : rows + 1
    block = Math.max(block, next)
    blockOf.set(id, block)
  }
  return blockOf
}
