/** Whoever changes a task, a run or the inbox says so here; the clock, the watchers, the tray and the page follow. */
import { sendToPage } from '../../base/events.ts'

const listeners = new Set<() => void>([() => sendToPage('schedule:changed')])
let isAnnounced = false

/** All changes of one turn of the event loop are heard as one. */
export function announceScheduleChange(): void {
  if (isAnnounced) return
  isAnnounced = true
  setImmediate(() => {
    isAnnounced = false
    for (const listener of listeners) listener()
  })
}

/** Answers the function that stops listening. */
export function onScheduleChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
