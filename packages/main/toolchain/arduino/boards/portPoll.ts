/** Tells the page when a board is plugged in or out. The systems have no common event for it, so this asks. */
import { readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { sendToPage } from '../../../base/events.ts'
import { listSerialPorts } from '../../serial/listSerialPorts.ts'

const POLL_MS = 2_000
const HAS_DEVICE_FILES = process.platform !== 'win32'

let isPolling = false

export function startPortPoll(): void {
  isPolling = true
  void poll()
}

export function stopPortPoll(): void {
  isPolling = false
}

/**
 * On Linux a listing starts a program. So where ports are files, their folders are read first, and the ports
 * are listed only when a file has come or gone.
 */
async function poll(): Promise<void> {
  const folders = new Set(['/dev'])
  let knownFiles: string | undefined
  let knownPorts = ''
  for (;;) {
    await delay(POLL_MS, undefined, { ref: false })
    if (!isPolling) return
    const files = HAS_DEVICE_FILES ? await listFiles(folders) : undefined
    if (files && files === knownFiles) continue
    try {
      const ports = (await listSerialPorts()).map(({ path }) => path).sort()
      if (ports.join() !== knownPorts) sendToPage('board:listChanged')
      knownPorts = ports.join()
      for (const port of ports) folders.add(dirname(port))
      knownFiles = files
    } catch {
      // A listing that fails says nothing of the ports; the next one may.
    }
  }
}

async function listFiles(folders: Iterable<string>): Promise<string> {
  const names = await Promise.all(Array.from(folders, (folder) => readdir(folder).catch(() => [])))
  return names.flat().join()
}
