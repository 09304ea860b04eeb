/** Keeps the keyboard inside a modal while it is open, and gives it back afterwards. */
import { type RefObject, useEffect } from 'react'
import { takeKey, useModalLayer } from './modalStack.ts'
import { isInterrupted } from './typingPause.ts'

const FOCUSABLE_SELECTOR =
  'a[href], :is(button, input, select, textarea):enabled, [contenteditable="true"], [tabindex]'

/** Focus starts on the element marked `data-autofocus`, else the first one, else the container itself. */
export function useModalFocusTrap(
  open: boolean,
  onClose: () => void,
  container: RefObject<HTMLElement | null>,
  { closeOnEscape = true } = {},
): void {
  useModalLayer(open, (event) => {
    if (event.key === 'Escape' && closeOnEscape) {
      takeKey(event)
      onClose()
    } else if (event.key === 'Tab' && container.current) {
      wrapFocus(event, container.current)
    }
  })

  useEffect(() => {
    const frame = container.current
    if (!open || !frame) return
    const before = document.activeElement
    const selection = getSelection()!
    const range = selection.rangeCount > 0 ? selection.getRangeAt(0).cloneRange() : undefined
    const first = frame.querySelector<HTMLElement>('[data-autofocus]') ?? focusableElements(frame)[0] ?? frame
    // Whoever was writing would press a button with their next blank.
    const isInterrupting = isInterrupted(before) && first.matches('button')
    ;(isInterrupting ? frame : first).focus()
    return () => {
      if (!(before instanceof HTMLElement)) return
      before.focus()
      if (!range || !before.isContentEditable || !before.contains(range.commonAncestorContainer)) return
      // The browser has put the caret at the beginning.
      selection.removeAllRanges()
      selection.addRange(range)
    }
  }, [open, container])
}

function wrapFocus(event: KeyboardEvent, frame: HTMLElement): void {
  const elements = focusableElements(frame)
  if (event.shiftKey) elements.reverse()
  const focused = document.activeElement
  const leaves = focused === elements.at(-1) || focused === frame || !frame.contains(focused)
  if (!leaves) return
  takeKey(event)
  const next = elements[0] ?? frame
  next.focus()
}

/** What the Tab key stops at, in its order. */
export function focusableElements(frame: HTMLElement): HTMLElement[] {
  return [...frame.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) =>
      element.getAttribute('tabindex') !== '-1' &&
      (element.offsetWidth > 0 || element.offsetHeight > 0 || element === document.activeElement),
  )
}
