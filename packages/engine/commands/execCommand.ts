/** Running one of the agent's command lines through the system's shell. */
import type { ChildProcess } from 'node:child_process'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import { decodeOutput, OutputDecoder } from '@larkspan/system/decodeOutput.ts'
import { truncateToolOutput } from '../results/toolOutput.ts'
import { endShell, startShell } from './shell.ts'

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
  /** The limit for which it was killed. */
  overran?: 'time' | 'output'
}

const DEFAULT_TIMEOUT_MS = 30_000
const DEFAULT_MAX_OUTPUT = 4000
const MAX_STREAM_BYTES = 8 * 1024 * 1024
const CANCEL_POLL_MS = 100

const runningShells = new Set<ChildProcess>()
process.on('exit', () => runningShells.forEach(endShell))

/** Never rejects. A cancel, the time limit and a flood of output each end everything that the command started. */
export async function execCommand(command: string, options: ExecOptions): Promise<ExecResult> {
  if (options.isCancelled?.()) return { success: false, output: agentText('command.cancelled'), code: null }
  try {
    const result = await runShell(command, options)
    return { success: result.code === 0, ...result }
  } catch (error) {
    return { success: false, output: errorText(error), code: null }
  }
}

async function runShell(command: string, options: ExecOptions): Promise<Omit<ExecResult, 'success'>> {
  const shell = await startShell(command, options.cwd, options.env)
  runningShells.add(shell)

  const ending = Promise.withResolvers<number | null | 'cancelled' | 'time' | 'output'>()
  shell.on('error', ending.reject).on('close', ending.resolve)
  const streams = [shell.stdout, shell.stderr].map((stream) =>
    collect(stream, () => ending.resolve('output')),
  )
  const limit = setTimeout(() => ending.resolve('time'), options.timeoutMs || DEFAULT_TIMEOUT_MS)
  const poll = setInterval(() => options.isCancelled?.() && ending.resolve('cancelled'), CANCEL_POLL_MS)
  const end = await ending.promise.finally(() => {
    clearTimeout(limit)
    clearInterval(poll)
    runningShells.delete(shell)
  })

  if (typeof end === 'string') endShell(shell)
  if (end === 'cancelled') return { output: agentText('command.cancelled'), code: null }
  // What was cut off may end within a letter.
  const decode = (bytes: Buffer) =>
    typeof end === 'string' ? new OutputDecoder().write(bytes) : decodeOutput(bytes)
  const output = shell.withLastingPaths(streams.map((pieces) => decode(Buffer.concat(pieces))).join('\n'))
  return {
    output: truncateToolOutput(output.trim(), options.maxOutput || DEFAULT_MAX_OUTPUT, 'terminal'),
    ...(typeof end === 'string' ? { code: null, overran: end } : { code: end }),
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
