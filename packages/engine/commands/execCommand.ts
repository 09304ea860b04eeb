/** Running one of the agent's command lines through the system's shell. */
import { type ChildProcess, spawn } from 'node:child_process'
import { errorText } from '@larkspan/core/result.ts'
import { decodeOutput } from '@larkspan/system/decodeOutput.ts'
import { endProcessTree } from '@larkspan/system/processTree.ts'
import { truncateToolOutput } from '../results/toolOutput.ts'

export interface ExecOptions {
  cwd: string
  timeoutMs?: number
  /** In characters; a longer output is saved to a file and cut in the middle. */
  maxOutput?: number
  env?: Record<string, string>
  isCancelled?: () => boolean
}

export interface ExecResult {
  success: boolean
  output: string
  /** Null when the command was killed or could not be started. */
  code: number | null
}

/** Without these, Python writes the system's code page into a pipe. */
export const UTF8_CHILD_ENV = { PYTHONUTF8: '1', PYTHONIOENCODING: 'utf-8' }

const DEFAULT_TIMEOUT_MS = 30_000
const DEFAULT_MAX_OUTPUT = 4000
const MAX_STREAM_BYTES = 8 * 1024 * 1024
const CANCEL_POLL_MS = 100
const CANCELLED = '(命令已被用户取消)'

const runningShells = new Set<ChildProcess>()
process.on('exit', () => runningShells.forEach(endShell))

/** Never rejects. A cancel, the time limit and a flood of output each end everything that the command started. */
export async function execCommand(command: string, options: ExecOptions): Promise<ExecResult> {
  if (options.isCancelled?.()) return { success: false, output: CANCELLED, code: null }
  try {
    const { code, output } = await runShell(command, options)
    return { success: code === 0, output, code }
  } catch (error) {
    return { success: false, output: errorText(error), code: null }
  }
}

async function runShell(command: string, options: ExecOptions): Promise<Omit<ExecResult, 'success'>> {
  const shell = spawn(command, {
    shell: true,
    cwd: options.cwd,
    env: { ...process.env, ...UTF8_CHILD_ENV, ...options.env },
    // Nobody could answer a program that asks for input.
    stdio: ['ignore', 'pipe', 'pipe'],
    // A process group of its own, through which jobs are found even after their shell has ended.
    detached: process.platform !== 'win32',
    windowsHide: true,
  })
  runningShells.add(shell)

  const ending = Promise.withResolvers<number | null | 'cancelled' | 'overran'>()
  shell.on('error', ending.reject).on('close', ending.resolve)
  const streams = [shell.stdout, shell.stderr].map((stream) =>
    collect(stream, () => ending.resolve('overran')),
  )
  const limit = setTimeout(() => ending.resolve('overran'), options.timeoutMs || DEFAULT_TIMEOUT_MS)
  const poll = setInterval(() => options.isCancelled?.() && ending.resolve('cancelled'), CANCEL_POLL_MS)
  const end = await ending.promise.finally(() => {
    clearTimeout(limit)
    clearInterval(poll)
    runningShells.delete(shell)
  })

  if (typeof end === 'string') endShell(shell)
  if (end === 'cancelled') return { output: CANCELLED, code: null }
  const output = streams.map((pieces) => decodeOutput(Buffer.concat(pieces))).join('\n')
  return {
    output: truncateToolOutput(output.trim(), options.maxOutput || DEFAULT_MAX_OUTPUT, 'terminal'),
    code: end === 'overran' ? null : end,
  }
}

function collect(stream: NodeJS.ReadableStream, onOverflow: () => void): Buffer[] {
  const pieces: Buffer[] = []
  let bytes = 0
  stream.on('data', (piece: Buffer) => {
    bytes += piece.length
    if (bytes > MAX_STREAM_BYTES) onOverflow()
    else pieces.push(piece)
  })
  return pieces
}

function endShell(shell: ChildProcess): void {
  if (!shell.pid) return
  // The id of a shell that has ended may be another program's by now.
  if (shell.exitCode === null && shell.signalCode === null) endProcessTree(shell.pid)
  try {
    if (process.platform !== 'win32') process.kill(-shell.pid, 'SIGKILL')
  } catch {
    // the group is empty already
  }
  shell.stdout?.destroy()
  shell.stderr?.destroy()
}
