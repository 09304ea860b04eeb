/** So long the browser takes to lay out the blocks that have come near, which moves the rows. */
const SETTLING_FRAMES = 3

/** Scrolls to a row, and again until it stays where it is: what was out of sight had no true height. */
export function untilSettled(scroll: () => void): void {
  let framesLeft = SETTLING_FRAMES
  const go = () => {
    scroll()
    if (framesLeft-- > 0) requestAnimationFrame(go)
  }
  go()
}
