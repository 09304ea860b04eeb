import { SHELL_CHANNELS } from '@larkspan/core/channels/wire.ts'
import type { SocketPageLink } from '../server/SocketPageLink.ts'
import type { BrowserWindow } from './BrowserWindow.ts'

/**
 * Tells the page the path of a file that the user dropped, and lets it register only such paths: a registered file
 * may be read wherever it lies, so the browser has to vouch for it.
 */
export function guardDroppedFiles(page: SocketPageLink, window: BrowserWindow): void {
  const vouchedFor = new Set<unknown>()
  page.intercept(SHELL_CHANNELS.pathOfDropped, async (number) => {
    const path = await window.pathOfDropped(Number(number))
    if (path) vouchedFor.add(path)
    return path
  })
  page.intercept('file:registerDropped', (input, pass) =>
    vouchedFor.has((input as { path?: unknown } | undefined)?.path)
      ? pass()
      : { ok: false, error: 'not-a-file' },
  )
}
