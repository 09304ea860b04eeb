/** A file for each running process that must not outlive the program: after a crash the next start ends what they name. */
import { spawnSync } from 'node:child_process'
import { globSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { dirname, join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { isAlive, readLinuxStat } from './processes.ts'
import { closeProcessTree, endProcessTree, signalGroup } from './processTree.ts'
import { runProcess } from './runProcess.ts'

/** A process that started this much later than its pidfile was written has only inherited the number. */
const PID_REUSED_AFTER_MS = 60_000
const GRACE_MS = 1_000
const QUERY_TIMEOUT_MS = 5_000
/** The unit of times in `/proc`, the same on every processor that Node.js runs on. */
const TICKS_PER_SECOND = 100

let folder: string | undefined

/** Ends what a crash left running, and has `recordProcess` keep its files in this folder from now on. */
export function openPidfiles(ownFolder: string): Promise<void> {
  folder = ownFolder
  return cleanupStalePids(ownFolder)
}

/** Does nothing in a program that has not opened its pidfiles. With `leadsGroup` its whole process group is meant. */
export function recordProcess(pid: number | undefined, { leadsGroup = false } = {}): void {
  if (folder && pid) writePidfile(pathOf(folder, pid), leadsGroup ? -pid : pid)
}

export function forgetProcess(pid: number | undefined): void {
  if (folder && pid) removePidfile(pathOf(folder, pid))
}

/** As for `kill`, a negative number names the group that the process leads. */
export function writePidfile(path: string, pid: number): void {
  try {
    mkdirSync(dirname(path), { recursive: true })
    // Not flushed to the disk: no process outlives a power cut.
    writeFileSync(path, `${pid}\t${Date.now()}`)
  } catch {
    // The process works without it.
  }
}

export function removePidfile(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // The next start finds its process gone.
  }
}

/**
 * Ends the processes that a folder's pidfiles name, where they are provably the same ones, and removes the files.
 * The files are consumed before the first wait, so a backend may start while this is still at work.
 */
export async function cleanupStalePids(folder: string): Promise<void> {
  const cleanups = globSync('*.pid', { cwd: folder }).map((name) =>
    endLeftover(join(folder, name)).catch((error) => console.warn(`[backend] ${name}:`, errorText(error))),
  )
  await Promise.all(cleanups)
}

async function endLeftover(pidfile: string): Promise<void> {
  const [named = 0, writtenAt = 0] = readFileSync(pidfile, 'utf8').trim().split('\t').map(Number)
  removePidfile(pidfile)
  const pid = Math.abs(named)
  if (!(pid > 1) || pid === process.pid) return
  if (isAlive(pid)) {
    if (!(await isTheSame(pid, writtenAt))) return
    await closeProcessTree(pid, GRACE_MS)
    console.warn(`[backend] 清理上次会话残留 daemon pid ${pid}`)
  }
  // The system gives the leader's number to nobody else while its group or session has members.
  if (named < 0 && writtenAt > Date.now() - uptime() * 1000) {
    signalGroup(pid, 'SIGKILL')
    for (const member of sessionOf(pid)) endProcessTree(member)
  }
}

async function isTheSame(pid: number, writtenAt: number): Promise<boolean> {
  const startedAt = writtenAt && (await getProcessStartTime(pid))
  if (!writtenAt || !startedAt) {
    console.warn(`[backend] 旧格式 pidfile 无时间戳，保守跳过清理 pid ${pid}`)
    return false
  }
  if (startedAt <= writtenAt + PID_REUSED_AFTER_MS) return true
  const [started, written] = [startedAt, writtenAt].map((time) => new Date(time).toISOString())
  console.warn(`[backend] pid ${pid} 疑似被复用（创建 ${started} vs pidfile ${written}），跳过清理`)
  return false
}

/** A terminal's jobs have groups of their own, but share its session. Only the `ps` of Linux tells. */
function sessionOf(leader: number): number[] {
  const { stdout } = spawnSync('ps', ['-s', String(leader), '-o', 'pid='], { encoding: 'utf8' })
  return (stdout ?? '').split('\n').map(Number).filter(Boolean)
}

const pathOf = (folder: string, pid: number) => join(folder, `${pid}.pid`)

/** When a process started, in epoch milliseconds; nothing when the system does not tell. */
async function getProcessStartTime(pid: number): Promise<number | undefined> {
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
