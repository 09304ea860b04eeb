/** The log file that all backends of a plugin share. */
import { appendFileSync, mkdirSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { statOf } from '@larkspan/system/lookAround.ts'
import { getUserDataPath } from '../../base/folders.ts'

/** A fuller file takes the place of `<plugin>.log.old`, so a backend that never falls silent cannot fill the disk. */
const MAX_LOG_BYTES = 5 * 1024 * 1024

/** The current file, and the full one before it. */
export function logFilesOf(pluginId: string): [current: string, old: string] {
  const file = join(getUserDataPath(), 'backends', `${pluginId}.log`)
  return [file, `${file}.old`]
}

/** Never fails. */
export function appendLog(pluginId: string, line: string): void {
  const [file, old] = logFilesOf(pluginId)
  try {
    const stat = statOf(file)
    if (!stat) mkdirSync(dirname(file), { recursive: true })
    else if (stat.size > MAX_LOG_BYTES) renameSync(file, old)
    appendFileSync(file, `[${new Date().toISOString()}] ${line}\n`)
  } catch {
    // The line is on the console and in the backend's status all the same.
  }
}
