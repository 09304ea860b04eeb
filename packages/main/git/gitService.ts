/** The end of all work with git, at quit. */
import { setTimeout as delay } from 'node:timers/promises'
import { reposSettled } from './run/repoQueue.ts'
import { endGitRuns } from './run/spawnGit.ts'

/** Enough for the checkpoint of a turn that the quit has just ended; a hanging remote is not waited for. */
const FINISH_MS = 2000

let stopped = false

/** From then on no checkpoint is taken or restored. */
export const isGitServiceStopped = (): boolean => stopped

export async function stopGitService(): Promise<void> {
  stopped = true
  await Promise.race([reposSettled(), delay(FINISH_MS, undefined, { ref: false })])
  await endGitRuns()
}
