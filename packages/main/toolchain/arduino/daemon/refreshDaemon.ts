/** Telling the daemon of cores and libraries that a command line has added or removed. */
import { grpcConnection } from '../../backends/grpcConnection.ts'

/** Has a connected daemon load its platforms and libraries again, and waits for that at most 30 s. Never fails. */
export async function refreshDaemon(): Promise<void> {
  if (!grpcConnection.isConnected()) return
  void grpcConnection.resetInit()
  await grpcConnection.waitForInit()
}
