/** Telling the daemon of cores and libraries that a command line has added or removed. */
import { sendToPage } from '../../../base/events.ts'
import { grpcConnection } from '../../backends/grpcConnection.ts'

/** Has a connected daemon load its platforms and libraries again, and waits for that at most 30 s. Never fails. */
export async function refreshDaemon(): Promise<void> {
  if (!grpcConnection.isConnected()) return
  void grpcConnection.resetInit()
  await grpcConnection.waitForInit()
}

/** The same for a platform that has come or gone, of which an open list of platforms hears too. */
export async function announcePlatform(id: string): Promise<void> {
  await refreshDaemon()
  sendToPage('core:installProgress', { id, percent: 100, line: 'Done' })
}
