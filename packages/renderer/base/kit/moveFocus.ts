import type { KeyboardEvent } from 'react'

const ARROWS = { x: ['ArrowLeft', 'ArrowRight'], y: ['ArrowUp', 'ArrowDown'] }

/** For `onKeyDown` of a strip or a menu: the arrows of its axis, Home and End move the focus among its buttons. */
export function moveFocus(event: KeyboardEvent<HTMLElement>, axis: 'x' | 'y'): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')]
  const at = buttons.indexOf(event.target as HTMLElement)
  const [back, forward] = ARROWS[axis]
  const target = new Map([
    [back, Math.max(at, 0) - 1],
    [forward, (at + 1) % buttons.length],
    ['Home', 0],
    ['End', -1],
  ]).get(event.key)
  if (target === undefined) return
  event.preventDefault()
  buttons.at(target)?.focus()
}
