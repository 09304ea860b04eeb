/** A dash for each of the user's messages at the list's edge. It is for the pointer; the keyboard has the find bar. */
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { memo, type RefObject, useEffect, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { isAtEnd } from './useFollowBottom.ts'

const MIN_DASHES = 3
const DASH_WIDTH = 5
const HOVERED_DASH_WIDTH = 9
/** So many dashes to each side grow with the hovered one. */
const HOVER_SPAN = 7
const MAX_TIP_CHARS = 300
/** A row that was scrolled to stands this far below the top. */
const ROW_MARGIN_PX = 9

interface MessageRailProps {
  requests: DisplayMessage[]
  list: RefObject<HTMLElement | null>
  onPick(id: string): void
}

/** A growing reply does not draw it again. */
const haveSameRequests = (a: MessageRailProps, b: MessageRailProps) =>
  a.requests.length === b.requests.length &&
  a.requests.every((request, index) => request === b.requests[index])

export const MessageRail = memo(function MessageRail({ requests, list, onPick }: MessageRailProps) {
  const t = useText()
  const [hovered, setHovered] = useState<number>()
  const [active, setActive] = useState(0)

  useEffect(() => {
    const box = list.current!
    const update = () => setActive(activeIndexIn(box, requests.length))
    update()
    // The browser reports scrolling at most once a frame.
    box.addEventListener('scroll', update, { passive: true })
    return () => box.removeEventListener('scroll', update)
  }, [list, requests.length])

  if (requests.length < MIN_DASHES) return null
  return (
    <nav
      className="message-rail"
      aria-label={t('ai.rail.label')}
      onPointerLeave={() => setHovered(undefined)}
      onWheel={({ deltaY }) => list.current?.scrollBy(0, deltaY)}
    >
      {requests.map(({ id, content }, index) => {
        const tip = cutText(content, MAX_TIP_CHARS).trim() || t('ai.rail.empty')
        return (
          <button
            key={id}
            type="button"
            tabIndex={-1}
            aria-label={tip}
            aria-current={index === active}
            onPointerEnter={() => setHovered(index)}
            onClick={() => onPick(id)}
          >
            <i style={{ width: dashWidth(index, hovered) }} />
            {index === hovered && (
              <span>
                <span>{tip}</span>
              </span>
            )}
          </button>
        )
      })}
    </nav>
  )
}, haveSameRequests)

/** The last request that begins above the list's top; at the list's end, the last of all. */
function activeIndexIn(box: HTMLElement, count: number): number {
  if (isAtEnd(box)) return count - 1
  const top = box.getBoundingClientRect().top + ROW_MARGIN_PX
  const beginsAbove = (element: Element) => element.getBoundingClientRect().top <= top
  const rows = [...box.querySelectorAll('.message--user')]
  // A row in a block out of sight would have to be laid out to be asked.
  const active = rows.findLastIndex((row) => beginsAbove(row.parentElement!) && beginsAbove(row))
  return Math.max(0, active)
}

function dashWidth(index: number, hovered: number | undefined): number {
  const nearness = hovered === undefined ? 0 : Math.max(0, 1 - Math.abs(index - hovered) / HOVER_SPAN)
  return DASH_WIDTH + (HOVERED_DASH_WIDTH - DASH_WIDTH) * nearness ** 1.7
}
