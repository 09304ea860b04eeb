/** Asking the page to save before it goes: `app:beforeClose` goes out, and `window:closeNow` is its "done". */

import { desktop } from './desktop.ts'
import { sendToPage } from './events.ts'

const waits = new Set<{ saved(): void; failed(): void }>()

/**
 * Answers whether the page may go: it has saved, is gone, or stayed silent for `limitMs`. When one of its saves
 * fails meanwhile the answer is false, unless `mustGo`: then it keeps its time for the other files.
 */
export function letPageSave(limitMs: number, { mustGo = false } = {}): Promise<boolean> {
  const { page } = desktop()
  if (!page.isConnected()) return Promise.resolve(true)
  return new Promise((resolve) => {
    const end = (mayGo: boolean) => {
      clearTimeout(timer)
      stopWatchingPage()
      waits.delete(wait)
      resolve(mayGo)
    }
    const wait = { saved: () => end(true), failed: () => mustGo || end(false) }
    const timer = setTimeout(wait.saved, limitMs)
    const stopWatchingPage = page.onDisconnect(wait.saved)
    waits.add(wait)
    sendToPage('app:beforeClose')
  })
}

/** The page says that it has saved everything. Answers whether it had been asked to. */
export function notePageSaved(): boolean {
  const wasAsked = waits.size > 0
  for (const wait of waits) wait.saved()
  return wasAsked
}

/** A file of the page could not be written, so its window must stay open: it holds the only copy. */
export function noteFailedSave(): void {
  for (const wait of waits) wait.failed()
}
