/** Asking the page to save before it goes: `app:beforeClose` goes out, and `window:closeNow` is its "done". */

import { desktop } from './desktop.ts'
import { sendToPage } from './events.ts'

const waits = new Set<{ saved(): void; keepOpen(why: 'refused' | 'asking'): void }>()

/**
 * Answers whether the page may go: it has saved, is gone, or stayed silent for `limitMs`. While it asks the user
 * there is no limit, and when it refuses the answer is false. With `mustGo` it can do neither. With `stopsAgent` it asks
 * first, and one that goes without an answer has allowed nothing.
 */
export function letPageSave(limitMs: number, { mustGo = false, stopsAgent = false } = {}): Promise<boolean> {
  const { page } = desktop()
  if (!page.isConnected()) return Promise.resolve(true)
  return new Promise((resolve) => {
    const end = (mayGo: boolean) => {
      clearTimeout(timer)
      stopWatchingPage()
      waits.delete(wait)
      resolve(mayGo)
    }
    const wait = {
      saved: () => end(true),
      keepOpen(why: 'refused' | 'asking') {
        if (mustGo) return
        if (why === 'asking') clearTimeout(timer)
        else end(false)
      },
    }
    const timer = setTimeout(wait.saved, limitMs)
    const stopWatchingPage = page.onDisconnect(() => end(!stopsAgent))
    waits.add(wait)
    sendToPage('app:beforeClose', { mustGo, stopsAgent })
  })
}

/** The page says that it has saved everything. Answers whether it had been asked to. */
export function notePageSaved(): boolean {
  const wasAsked = waits.size > 0
  for (const wait of waits) wait.saved()
  return wasAsked
}

/** The page holds the only copy of an edit, so its window must stay open. */
export function noteKeepOpen(why: 'refused' | 'asking'): void {
  for (const wait of waits) wait.keepOpen(why)
}
