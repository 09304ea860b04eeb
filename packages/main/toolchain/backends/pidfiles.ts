/** A file for each running backend, by which the next start finds what a crash of this program left running. */
import { globSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { endProcessTree } from '@larkspan/system/processTree.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { getProcessStartTime, isAlive } from './processes.ts'

/** A process that started this much later than its pidfile was written has only inherited the number. */
const PID_REUSED_AFTER_MS = 60_000

export function writePidfile(path: string, pid: number): void {
  try {
    writeStoredFile(path, `${pid}\t${Date.now()}`)
  } catch {
    // The backend works without it.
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
  const [pid, writtenAt] = readFileSync(pidfile, 'utf8').trim().split('\t').map(Number)
  removePidfile(pidfile)
  if (!pid || pid < 0 || pid === process.pid || !isAlive(pid)) return

  const startedAt = writtenAt && (await getProcessStartTime(pid))
  if (!writtenAt || !startedAt) {
    console.warn(`[backend] 旧格式 pidfile 无时间戳，保守跳过清理 pid ${pid}`)
  } else if (startedAt > writtenAt + PID_REUSED_AFTER_MS) {
    const [started, written] = [startedAt, writtenAt].map((time) => new Date(time).toISOString())
    console.warn(`[backend] pid ${pid} 疑似被复用（创建 ${started} vs pidfile ${written}），跳过清理`)
  } else {
    endProcessTree(pid)
    console.warn(`[backend] 清理上次会话残留 daemon pid ${pid}`)
  }
}
