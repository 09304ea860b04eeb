/** Asking the system about a process of which only the id is known. */
import { readFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { setTimeout as delay } from 'node:timers/promises'
import { runProcess } from '@larkspan/system/runProcess.ts'

const EXIT_POLL_MS = 20
const QUERY_TIMEOUT_MS = 5_000
/** The unit of times in `/proc`, the same on every processor that Node.js runs on. */
const TICKS_PER_SECOND = 100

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

/** When a process started, in epoch milliseconds; nothing when the system does not tell. */
export async function getProcessStartTime(pid: number): Promise<number | undefined> {
  if (process.platform === 'linux') {
    const stat = readLinuxStat(pid)
    return stat && Date.now() - (uptime() - stat.startTicks / TICKS_PER_SECOND) * 1000
  }
  const script = `(Get-Process -Id ${pid} -ErrorAction SilentlyContinue).StartTime.ToUniversalTime().ToString('O')`
  const [program, ...args] =
    process.platform === 'win32'
      ? ['powershell', '-NoProfile', '-Command', script]
      : ['ps', '-o', 'lstart=', '-p', String(pid)]
  const env = { ...process.env, LC_ALL: 'C' }
  const run = await runProcess(program, args, { env, timeoutMs: QUERY_TIMEOUT_MS })
  return (run.ok && Date.parse(run.stdout.trim())) || undefined
}

function readLinuxStat(pid: number): { state?: string; startTicks: number } | undefined {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The program's name stands in brackets and may hold anything.
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
    return { state: fields[0], startTicks: Number(fields[19]) }
  } catch {
    return undefined // another system, or the process is gone
  }
}
