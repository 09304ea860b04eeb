/** Tells the page when a board is plugged in or out. The systems have no common event for it, so this asks. */
import { setTimeout as delay } from 'node:timers/promises'
import { sendToPage } from '../../../base/events.ts'
import { listSerialPorts } from '../../serial/listSerialPorts.ts'

const POLL_MS = 2_000

let isPolling = false

export function startPortPoll(): void {
  isPolling = true
  void poll()
}

export function stopPortPoll(): void {
  isPolling = false
}

async function poll(): Promise<void> {
  let known = ''
  for (;;) {
    await delay(POLL_MS, undefined, { ref: false })
    if (!isPolling) return
    // A listing that fails says nothing of the ports; the next one may.
    const paths = await listPaths().catch(() => known)
    if (paths !== known) sendToPage('board:listChanged')
    known = paths
  }
}

async function listPaths(): Promise<string> {
  const ports = await listSerialPorts()
  return ports
    .map(({ path }) => path)
    .sort()
    .join(',')
}
