/** Tells the floors above which file the user has saved or created. The watcher does not: it passes over our own writes. */

const listeners = new Set<(path: string) => void>()

/** Answers the function that stops listening. */
export function onUserWrite(listener: (path: string) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function announceUserWrite(path: string): void {
  for (const listener of listeners) listener(path)
}
