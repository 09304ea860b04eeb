/** The drag behind every splitter and grip. */
import { type MouseEvent, useEffect, useRef } from 'react'

export type Axis = 'x' | 'y'

interface DragTarget {
  /** Hears, at each move, how far the pointer is from where the drag began; right and down are positive. */
  commit(delta: number): void
}

/** A drag ends when the button is released, the window loses focus, another begins or the component goes. */
export function useDragResize() {
  const endDrag = useRef<() => void>(undefined)
  useEffect(() => () => endDrag.current?.(), [])

  function beginResize(press: MouseEvent, axis: Axis, target: DragTarget): void {
    endDrag.current?.()
    const coordinate = axis === 'x' ? 'clientX' : 'clientY'
    const start = press[coordinate]
    const { classList, style } = document.body
    const listening = new AbortController()
    const { signal } = listening

    const move = (event: PointerEvent) => target.commit(event[coordinate] - start)
    function end() {
      listening.abort()
      classList.remove('ui-resizing')
      style.cursor = ''
      endDrag.current = undefined
    }

    endDrag.current = end
    classList.add('ui-resizing')
    style.cursor = axis === 'x' ? 'col-resize' : 'row-resize'
    window.addEventListener('pointermove', move, { signal })
    for (const type of ['pointerup', 'pointercancel', 'blur']) window.addEventListener(type, end, { signal })
  }

  return { beginResize }
}
