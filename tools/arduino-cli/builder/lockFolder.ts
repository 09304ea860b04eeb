/** One build at a time in a build folder, also between the daemon and a command line. */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'

const RETRY_MS = 20

/** Waits for its turn and answers the function that ends it. */
export async function lockFolder(folder: string): Promise<() => void> {
  // A socket name outside the file system: unlike a lock file, it goes away with a process that is killed.
  const name = `\0arduino-cli-${createHash('md5').update(folder).digest('hex')}`
  for (;;) {
    const lock = createServer().listen(name)
    try {
      await once(lock, 'listening')
      return () => lock.close()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
      await delay(RETRY_MS)
    }
  }
}
