import type { MouseEvent } from 'react'

/** An invisible layer over the whole window, under an open menu: a click of either button on it closes the menu. */
export function Backdrop({ onPress }: { onPress(): void }) {
  function close(event: MouseEvent) {
    event.preventDefault()
    onPress()
  }
  return (
    <div
      className="ui-backdrop"
      aria-hidden="true"
      // The right button waits for its own event, which would otherwise reach what lies beneath.
      onMouseDown={(event) => (event.button === 2 ? event.preventDefault() : close(event))}
      onContextMenu={close}
    />
  )
}
