import { type MouseEvent, useRef } from 'react'

/**
 * For `onClickCapture` of a card that may appear under the pointer: the second half of a double click was meant for what
 * stood there before, and is dropped.
 */
export function useOwnClicks(): (event: MouseEvent) => void {
  const hasBegun = useRef(false)
  return (event) => {
    hasBegun.current ||= event.detail <= 1
    if (!hasBegun.current) event.stopPropagation()
  }
}
