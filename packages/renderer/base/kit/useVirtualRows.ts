/** For a long list of rows of one height: tells which of them are worth drawing. */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { clamp } from './clamp.ts'
import { LIST_OVERSCAN } from './selectRows.ts'

/**
 * Draw the rows from `first` up to, not including, `end` inside an element with `spacerStyle`, which is the only
 * child of the scrolling one. That one must be mounted together with the calling component.
 */
export function useVirtualRows(scroller: RefObject<HTMLElement | null>, count: number, rowHeight: number) {
  const [topRow, setTopRow] = useState(0)
  const [rowsInView, setRowsInView] = useState(0)

  useLayoutEffect(() => {
    const element = scroller.current!
    const measure = () => {
      setTopRow(Math.floor(element.scrollTop / rowHeight))
      setRowsInView(Math.ceil(element.clientHeight / rowHeight) + 1)
    }
    // Drawn within the same frame, or a fast scroll shows an empty list.
    const onScroll = () => flushSync(measure)
    const resizing = new ResizeObserver(measure)
    measure()
    resizing.observe(element)
    element.addEventListener('scroll', onScroll)
    return () => {
      resizing.disconnect()
      element.removeEventListener('scroll', onScroll)
    }
  }, [scroller, rowHeight])

  const first = clamp(topRow - LIST_OVERSCAN, 0, Math.max(0, count - rowsInView))
  return {
    first,
    end: Math.min(count, topRow + rowsInView + LIST_OVERSCAN),
    rowsInView,
    spacerStyle: { height: count * rowHeight, paddingTop: first * rowHeight },

    /** Scrolls no further than it takes to show the whole row. */
    scrollToRow(index: number): void {
      const element = scroller.current!
      const top = index * rowHeight
      element.scrollTop = clamp(element.scrollTop, top + rowHeight - element.clientHeight, top)
    },
  }
}
