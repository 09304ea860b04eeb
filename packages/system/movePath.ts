/** Moving a file or a folder, over a file that is in its place. */
import { renameSync } from 'node:fs'

/** A virus scanner or the search index opens what has just been written, and Windows moves nothing that is open. */
const HELD = ['EPERM', 'EACCES', 'EBUSY']
const TRIES_ON_WINDOWS = 20
const PAUSE_MS = 25

/** Throws what the disk says. On Windows it first waits up to half a second for whoever holds the file to let go. */
export function movePath(source: string, target: string): void {
  for (let triesLeft = process.platform === 'win32' ? TRIES_ON_WINDOWS : 0; ; triesLeft--) {
    try {
      renameSync(source, target)
      return
    } catch (error) {
      if (triesLeft === 0 || !mayBeHeld(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)
    }
  }
}

/** Windows says so of what another program has open. On other systems it is nearly always a matter of rights. */
export const mayBeHeld = (error: unknown): boolean =>
  HELD.includes((error as NodeJS.ErrnoException).code ?? '')
