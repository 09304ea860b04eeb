/** Dialogs and open menus, in the order they opened. The topmost hears every key before the page does. */
import { useEffectEvent, useLayoutEffect } from 'react'

/** `passDown` hands the key to the layer beneath. */
type KeyHandler = (event: KeyboardEvent, passDown: () => void) => void

const modalStack: KeyHandler[] = []

export const isModalOpen = (): boolean => modalStack.length > 0

/** Keeps the component on the stack while it is open. */
export function useModalLayer(open: boolean, onKeyDown: KeyHandler): void {
  const handleKey = useEffectEvent(onKeyDown)
  useLayoutEffect(() => {
    if (!open) return
    const layer: KeyHandler = (event, passDown) => handleKey(event, passDown)
    modalStack.push(layer)
    document.addEventListener('keydown', tellTopLayer, true)
    return () => {
      modalStack.splice(modalStack.indexOf(layer), 1)
      if (!isModalOpen()) document.removeEventListener('keydown', tellTopLayer, true)
    }
  }, [open])
}

/** Keeps a key that a layer has used from everybody else. */
export function takeKey(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopPropagation()
}

function tellTopLayer(event: KeyboardEvent): void {
  // While an input method composes a word, Escape and Enter are its own.
  if (event.isComposing) return
  const tell = (index: number) => modalStack[index]?.(event, () => tell(index - 1))
  tell(modalStack.length - 1)
}
