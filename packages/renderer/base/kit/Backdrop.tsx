import { type MouseEvent, useEffect, useEffectEvent } from 'react'

/**
 * An invisible layer over the whole window, under an open menu: a click of either button on it closes the menu. So
 * does a new size of the window, which moves what the menu stands at.
 */
export function Backdrop({ onPress }: { onPress(): void }) {
  const closeOnResize = useEffectEvent(onPress)
  useEffect(() => {
    const answer = () => closeOnResize()
    window.addEventListener('resize', answer)
    return () => window.removeEventListener('resize', answer)
  }, [])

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
