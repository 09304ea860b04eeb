/** One turn of the chat at a time: a new one stops all before it, and waits a while for them to end. */
import { withBudget } from '@larkspan/system/withBudget.ts'

/** A turn that takes longer to stop is left to end by itself. */
const WAIT_MS = 10_000
/** Longer than a watch of files takes to tell of a change. */
const AFTERMATH_MS = 1000

/** Those that run and those that wait. */
const turns = new Set<{ sessionId?: string; stop: AbortController; ended: Promise<unknown> }>()

const endListeners = new Set<() => void>()

let endedAt = -Infinity

export const isUserTurnRunning = (): boolean => turns.size > 0

/** Whether the last turn has only just ended: what it wrote may be heard of a moment later. */
export const hasUserTurnJustEnded = (): boolean => performance.now() - endedAt < AFTERMATH_MS

/** Answers the function that stops listening. */
export function onUserTurnEnd(listener: () => void): () => void {
  endListeners.add(listener)
  return () => endListeners.delete(listener)
}

/**
 * Stops every turn, or those of one chat, which also refuses whatever they have asked the user. Resolves when they
 * have ended.
 */
export function cancelPendingRun(sessionId?: string): Promise<unknown> {
  const stopped = [...turns].filter((turn) => sessionId === undefined || turn.sessionId === sessionId)
  for (const { stop } of stopped) stop.abort()
  return Promise.allSettled(stopped.map(({ ended }) => ended))
}

/** The signal may be aborted already when `run` gets it: a Stop or a newer turn came during the wait. */
export function withSessionTurn<T>(
  sessionId: string | undefined,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const stop = new AbortController()
  const ended: Promise<T> = withBudget(cancelPendingRun(), WAIT_MS)
    .then(() => run(stop.signal))
    .finally(() => {
      turns.delete(turn)
      endedAt = performance.now()
      for (const listener of endListeners) listener()
    })
  const turn = { sessionId, stop, ended }
  turns.add(turn)
  return ended
}
