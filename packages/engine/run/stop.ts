/** The user's Stop. Every wait of a run goes through here, so none of them can outlast it by more than a moment. */
import { setTimeout as delay } from 'node:timers/promises'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { Run } from './Run.ts'

const POLL_MS = 50
/** Time for the work to notice the Stop by itself and end in order. */
const GRACE_MS = 300

/** Unwinds a stopped run; its message is the closing text. */
export class RunStopped extends Error {
  constructor(closingText = agentText('model.stopped')) {
    super(closingText)
  }
}

export function throwIfStopped(run: Pick<Run, 'isCancelled'>): void {
  if (run.isCancelled()) throw new RunStopped()
}

/**
 * Waits for the host's work, which a stopped run does not even begin. Work that is not back soon after a Stop is left
 * behind and its late result dropped: then this gives `ifStopped`, or without one throws `RunStopped`.
 */
export async function unlessStopped<T>(run: Run, work: () => Promise<T>, ifStopped?: T): Promise<T> {
  const left = Promise.withResolvers<T>()
  const leave = () => (ifStopped === undefined ? left.reject(new RunStopped()) : left.resolve(ifStopped))
  if (run.isCancelled()) {
    leave()
    return left.promise
  }
  let grace: NodeJS.Timeout | undefined
  const poll = setInterval(() => {
    if (run.isCancelled()) grace ??= setTimeout(leave, GRACE_MS)
  }, POLL_MS)
  try {
    return await Promise.race([work(), left.promise])
  } finally {
    clearInterval(poll)
    clearTimeout(grace)
  }
}

/** Waits for the user's answer, which gives `ifStopped` after a Stop. */
export function untilAnswered<T>(run: Run, ask: () => Promise<T>, ifStopped: T): Promise<T> {
  return run.tracker.leaveOut(() => unlessStopped(run, ask, ifStopped))
}

/** Throws `RunStopped` when the user stops the run meanwhile. */
export async function sleep(run: Pick<Run, 'isCancelled'>, ms: number): Promise<void> {
  const end = performance.now() + ms
  while (performance.now() < end && !run.isCancelled()) await delay(POLL_MS)
  throwIfStopped(run)
}
