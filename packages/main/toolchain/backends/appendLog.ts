/** The log file that all backends of a plugin share. */
import { appendFileSync, mkdirSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { statOf } from '@larkspan/system/lookAround.ts'
import { getUserDataPath } from '../../base/folders.ts'

/** A fuller file takes the place of `<plugin>.log.old`, so a backend that never falls silent cannot fill the disk. */
const MAX_LOG_BYTES = 5 * 1024 * 1024

/** Never fails. */
export function appendLog(pluginId: string, line: string): void {
  const file = join(getUserDataPath(), 'backends', `${pluginId}.log`)
  try {
    const stat = statOf(file)
    if (!stat) mkdirSync(dirname(file), { recursive: true })
    else if (stat.size > MAX_LOG_BYTES) renameSync(file, `${file}.old`)
    appendFileSync(file, `[${new Date().toISOString()}] ${line}\n`)
  } catch {
    // The line is on the console and in the backend's status all the same.
  }
}
