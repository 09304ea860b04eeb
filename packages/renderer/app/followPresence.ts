/** Marks the page once nobody has touched it for a while. Carets and ornaments then rest, as each frame costs power. */

/** As long as the editor's own caret blinks. */
const ALONE_AFTER_MS = 10_000

export function followPresence(): () => void {
  const { dataset } = document.documentElement
  const listening = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined

  function noteTouch(): void {
    delete dataset.leftAlone
    clearTimeout(timer)
    timer = setTimeout(() => (dataset.leftAlone = ''), ALONE_AFTER_MS)
  }

  noteTouch()
  for (const touch of ['pointermove', 'pointerdown', 'keydown'])
    addEventListener(touch, noteTouch, { capture: true, signal: listening.signal })
  return () => {
    clearTimeout(timer)
    listening.abort()
  }
}
