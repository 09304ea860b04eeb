import type { Page } from 'playwright-core'

/** The browser starts them anew. With the network's, every connection of the page is lost. */
export async function killBrowserProcesses(page: Page, kind: 'renderer' | 'network'): Promise<void> {
  const session = await page.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  for (const { type, id } of processInfo) if (type.startsWith(kind)) process.kill(id, 'SIGKILL')
}
