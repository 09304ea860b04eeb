/** What gathers for the page leaves in one piece at a time, the next when the page has read the last. */
import { setTimeout as delay } from 'node:timers/promises'

/**
 * Answers what to call when there is more to send; it resolves when nothing waits any more. `send` sends all that
 * waits, and answers nothing when nothing does. A page that had to work off thousands of pieces would hear its user
 * only after them.
 */
export function inPieces(send: () => Promise<unknown> | undefined, gatherMs = 0): () => Promise<void> {
  let isSending = false
  let done = Promise.resolve()
  async function sendAll() {
    isSending = true
    for (let sent = send(); sent; sent = send()) await Promise.all([sent, gatherMs && delay(gatherMs)])
    isSending = false
  }
  return () => {
    if (!isSending) done = sendAll()
    return done
  }
}
