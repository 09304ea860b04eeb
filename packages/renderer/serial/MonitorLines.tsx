/** The received lines. Only some hundred are drawn: the newest, or those round the place that the user scrolled to. */
import { memo, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useText } from '../i18n/text.ts'
import { parseAnsi } from './parseAnsi.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

const PAGE_LINES = 300
const NEAR_END_PX = 30
const NEAR_TOP_PX = 60

interface MonitorLinesProps {
  isFollowing: boolean
  onFollow(isFollowing: boolean): void
}

export function MonitorLines({ isFollowing, onFollow }: MonitorLinesProps) {
  const t = useText()
  const lines = serialMonitorStore((state) => state.outputLines)
  const oldest = serialMonitorStore((state) => state.droppedCount)
  const connected = serialMonitorStore((state) => state.connected)
  const area = useRef<HTMLDivElement>(null)
  const lastScrollTop = useRef(0)
  const end = oldest + lines.length

  // While the user reads, the drawn lines stay what they are, so that nothing moves under the eyes.
  const [held, setHeld] = useState<{ first: number; count: number } | null>(null)
  if (isFollowing && held) setHeld(null)
  if (!isFollowing && !held) setHeld({ first: end - PAGE_LINES, count: 2 * PAGE_LINES })
  const first = Math.max(oldest, held?.first ?? end - PAGE_LINES)
  const count = held?.count ?? PAGE_LINES

  const keepAtEnd = useEffectEvent(() => {
    if (isFollowing) area.current!.scrollTop = area.current!.scrollHeight
  })
  useLayoutEffect(() => keepAtEnd())
  useEffect(() => {
    const resizing = new ResizeObserver(() => keepAtEnd())
    resizing.observe(area.current!)
    return () => resizing.disconnect()
  }, [])

  function onScroll() {
    const { scrollTop, scrollHeight, clientHeight } = area.current!
    const movesDown = scrollTop > lastScrollTop.current
    lastScrollTop.current = scrollTop
    if (scrollHeight - scrollTop - clientHeight < NEAR_END_PX) {
      if (!held || !movesDown) return
      if (first + count < end) setHeld({ first, count: count + PAGE_LINES })
      else onFollow(true)
      return
    }
    if (!movesDown) onFollow(false)
    if (!movesDown && scrollTop < NEAR_TOP_PX && first > oldest) {
      // At the very top a browser does not keep the lines in place when others are put before them.
      area.current!.scrollTop ||= 1
      setHeld({ first: first - PAGE_LINES, count: count + PAGE_LINES })
    }
  }

  return (
    <div
      ref={area}
      className="monitor__lines"
      role="log"
      aria-live="off"
      aria-label={t('panel.monitor')}
      onScroll={onScroll}
      // A fast stream would pull the view back to the end before the wheel has moved it far enough.
      onWheel={({ deltaY }) => deltaY < 0 && area.current!.scrollTop > 0 && onFollow(false)}
    >
      {lines.length === 0 && (
        <p className="monitor__hint">{t(connected ? 'monitor.waiting' : 'monitor.connectHint')}</p>
      )}
      {lines.slice(first - oldest, first - oldest + count).map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: with `first` it is the line's number, which never changes
        <Line key={first + index} line={line} />
      ))}
    </div>
  )
}

const Line = memo(({ line }: { line: string }) => (
  <div>
    {parseAnsi(line).map(({ text, color, bold }, index) =>
      color || bold ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line never changes
        <span key={index} style={{ color, fontWeight: bold ? 600 : undefined }}>
          {text}
        </span>
      ) : (
        text
      ),
    )}
  </div>
))
