/** Background runs, a floor above, write chats too. This is what the list of chats must know of them. */

interface BackgroundSessions {
  /** Its turn will save the chat again, so nobody else may open it. */
  isRunning(sessionId: string): boolean
  /** Hears that the chat is being deleted, and throws while changes of its run wait for review. */
  forget(sessionId: string): void
}

export let backgroundSessions: BackgroundSessions = { isRunning: () => false, forget: () => {} }

export function setBackgroundSessions(next: BackgroundSessions): void {
  backgroundSessions = next
}
