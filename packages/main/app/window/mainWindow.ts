/** The workbench's window: what closing it does, and what happens when its page dies or another wants its place. */
import type { WindowState } from '@larkspan/core/types/window.ts'
import { desktop } from '../../base/desktop.ts'
import { sendToPage } from '../../base/events.ts'
import { letPageSave } from '../../base/letPageSave.ts'
import { quit } from '../lifecycle/quit.ts'

const SILENT_PAGE_MS = 32_000
const RECONNECTION_MS = 10_000
const RELOAD_DELAY_MS = 500

export function watchMainWindow(): void {
  const { window, page } = desktop()
  page.onTakeover(() => letPageSave(SILENT_PAGE_MS))
  window.closed.then(quit)
  window.on('closeRequest', closeMainWindow)
  window.on('state', async () => sendToPage('window:stateChanged', await getWindowState()))
  window.on('pageLost', (reason, exitCode) => {
    console.warn(`[Main] Renderer process gone: reason=${reason} exitCode=${exitCode}`)
    setTimeout(() => window.reload(), RELOAD_DELAY_MS)
  })
}

/** Shows the window. Without one, answers the line that tells the user where the workbench is. */
export async function showOrCreateMainWindow(): Promise<string | undefined> {
  const address = await desktop().window.show()
  return address && `Workbench: ${address}`
}

/** Lets the page save, then quits. When a file cannot be saved the window stays, and the next request asks again. */
export async function closeMainWindow(): Promise<void> {
  // Only a living page raises a close request: without a socket it still holds its edits, and is on its way back.
  await desktop().page.untilConnected(RECONNECTION_MS)
  if (await letPageSave(SILENT_PAGE_MS)) await quit()
}

export async function getWindowState(): Promise<WindowState> {
  return { maximized: await desktop().window.isMaximized(), trayReady: false }
}
