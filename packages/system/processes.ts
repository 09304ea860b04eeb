/** Asking the system about a process of which only the id is known. */
import { readFileSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'

const EXIT_POLL_MS = 20

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
  } catch {
    return false
  }
  // An orphan that has ended still takes signals until it is collected, which in a container may be never.
  return readLinuxStat(pid)?.state !== 'Z'
}

/** Resolves when the process is gone or the time is up. */
export async function waitForExit(pid: number, timeoutMs: number): Promise<void> {
  const deadline = Date.now() + timeoutMs
  while (isAlive(pid) && Date.now() < deadline) await delay(EXIT_POLL_MS)
}

/** Nothing on another system, and when the process is gone. */
export function readLinuxStat(pid: number): { state?: string; startTicks: number } | undefined {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The program's name stands in brackets and may hold anything.
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
    return { state: fields[0], startTicks: Number(fields[19]) }
  } catch {
    return undefined
  }
}
