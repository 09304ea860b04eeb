/** A built file that comes back counts as older than its sources, or the next build would take it for current. */
import { closeSync, lutimesSync, openSync, readSync } from 'node:fs'
import { errorText } from '@larkspan/core/result.ts'
import { isFile } from './lookAround.ts'

/** How programs and object files begin on Linux and on boards, on Windows and on macOS; and what CMake writes for other tools. */
const BUILT = /^(\x7fELF|MZ\x90|d\x86|\xcf\xfa\xed\xfe|# CMAKE generated file)/
const start = Buffer.alloc('# CMAKE generated file'.length)

/** Leaves every other file as it is. Never throws. */
export function outdateBuild(path: string): void {
  if (!isFile(path)) return
  try {
    const file = openSync(path, 'r')
    try {
      if (!BUILT.test(start.toString('latin1', 0, readSync(file, start)))) return
    } finally {
      closeSync(file)
    }
    // Older than any source, yet within what a zip archive can say; and another date each time, by which backups tell two
    // programs of one size apart.
    const longAgo = new Date().setFullYear(1981) / 1000
    lutimesSync(path, longAgo, longAgo)
  } catch (error) {
    console.warn(`[Build] ${path} may pass for current:`, errorText(error))
  }
}
