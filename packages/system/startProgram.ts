/** Starting a program that is named by the user, a plugin or a project, without a shell that reads its arguments. */
import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import type { Writer } from './decodeOutput.ts'
import { findProgram } from './findProgram.ts'

interface Launch {
  /** Absent when there is no such program. */
  file?: string
  command: string
  args: string[]
  options: SpawnOptions
}

/**
 * `spawn`, which on Windows knows only `.exe` files; `npx`, most hooks and many tools are `.cmd` or `.bat` files there.
 * Those run through `cmd`, with their arguments written so that it takes no part of them for a command.
 */
export const startProgram: typeof spawn =
  process.platform === 'win32' ? (startOnWindows as typeof spawn) : spawn

/** A batch file's program is not `cmd` itself, but its child. */
export const runsBatchFile = ({ spawnfile }: ChildProcess): boolean => /\bcmd\.exe$/i.test(spawnfile)

export const writerOf = (child: ChildProcess): Writer => (runsBatchFile(child) ? 'cmd' : 'program')

function startOnWindows(program: string, args: string[], options: SpawnOptions) {
  const { _parse: parse } = createRequire(import.meta.url)('cross-spawn')
  // Windows looks for a mere name in the folder first in which it is to run, and that may be a stranger's.
  const place = /[\\/:]/.test(program) ? program : findProgram(program, searchPathOf(options.env))
  if (!place) return spawn(program, args, { ...options, cwd: undefined })
  const launch: Launch = parse(place, args, options)
  // Asked for a program that does not exist, `cmd` would start all the same, and say so in its own words.
  return launch.file ? spawn(launch.command, launch.args, launch.options) : spawn(place, args, options)
}

/** Windows' own name for it is "Path"; what a caller has put in its place comes last. */
const searchPathOf = (env: NodeJS.ProcessEnv = process.env) =>
  Object.entries(env).findLast(([name]) => /^path$/i.test(name))?.[1]
