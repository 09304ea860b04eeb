/** One lock for each folder, for whatever changes its repository or its checkpoints. Reading takes none. */
import { resolve } from 'node:path'

const lastHolders = new Map<string, Promise<void>>()

/** Starts `work` when the earlier holders have ended, however they ended. Taken twice, the lock waits for ever. */
export function withRepoLock<T>(folder: string, work: () => Promise<T>): Promise<T> {
  const key = resolve(folder).toLowerCase()
  const result = (lastHolders.get(key) ?? Promise.resolve()).then(work)
  const release = () => {
    if (lastHolders.get(key) === ended) lastHolders.delete(key)
  }
  const ended = result.then(release, release)
  lastHolders.set(key, ended)
  return result
}

/** Resolves when all who hold or wait for a lock now have ended. */
export const reposSettled = (): Promise<unknown> => Promise.all(lastHolders.values())
