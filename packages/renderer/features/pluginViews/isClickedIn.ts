/** A little more than the time for which browsers say that there was a click or a key press. */
const COUNTS_MS = 5_200

// The one that has led to the view was before this.
let lastOutside = performance.now()
for (const type of ['pointerdown', 'pointerup', 'keydown'] as const)
  window.addEventListener(type, ({ isTrusted }) => isTrusted && (lastOutside = performance.now()), true)

/**
 * Whether the user has just clicked or pressed a key in a frame. The browser only tells that they did so somewhere in the
 * window, and a frame can take the keyboard by itself. So one outside must first have lapsed: what counts then was inside.
 */
export async function isClickedIn(frame: HTMLIFrameElement | null): Promise<boolean> {
  while (document.activeElement === frame && navigator.userActivation.isActive) {
    const left = lastOutside + COUNTS_MS - performance.now()
    if (left <= 0) return true
    await new Promise((resolve) => setTimeout(resolve, left))
  }
  return false
}
