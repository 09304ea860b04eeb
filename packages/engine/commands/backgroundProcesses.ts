/** Commands that go on after their turn, with their output in a file. They end with the program at the latest. */
import { appendFileSync } from 'node:fs'
import { agentLanguage } from '@larkspan/core/i18n/agentLanguage.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { tShared } from '@larkspan/core/i18n/texts/sharedTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import { OutputDecoder } from '@larkspan/system/decodeOutput.ts'
import { createToolOutput } from '../results/toolOutput.ts'
import { endShell, hasJobs, type Shell, startShell } from './shell.ts'

/** Only a program that prints without end reaches it, and would fill the disk. */
const MAX_OUTPUT_BYTES = 32 * 1024 * 1024

export interface BackgroundProcess {
  /** Of the shell. */
  pid: number
  cmd: string
  /** Empty when it could not be made. */
  outFile: string
}

export interface ProcessReport {
  pid: number
  cmd: string
  /** Absent while it runs; null after a kill. */
  exitCode?: number | null
  outputFile: string
}

const running = new Map<number, BackgroundProcess & { shell: Shell; isClosed: boolean }>()
const reports: ProcessReport[] = []
const listeners = new Set<(report: ProcessReport) => void>()
process.on('exit', killAllBackgroundProcesses)

/** Rejects when the shell cannot be started. */
export async function startBackgroundProcess(
  cmd: string,
  cwd: string,
  env?: Record<string, string>,
): Promise<BackgroundProcess> {
  const shell = await startShell(cmd, cwd, env)
  const started = { pid: shell.pid!, cmd, outFile: createToolOutput('terminal_bg') }
  const entry = { ...started, shell, isClosed: false }
  running.set(entry.pid, entry)
  const report: ProcessReport = { pid: entry.pid, cmd, outputFile: entry.outFile }
  reports.push(report)
  tell(report)

  // The pipes are read beyond the limit too, or the command would wait for room in them.
  let room = MAX_OUTPUT_BYTES
  for (const stream of [shell.stdout, shell.stderr]) {
    const decoder = new OutputDecoder()
    stream.on('data', (piece: Buffer) => {
      if (room > 0) append(entry.outFile, shell.withLastingPaths(decoder.write(piece.subarray(0, room))))
      if (room >= 0 && room < piece.length) append(entry.outFile, tShared('common.cut', agentLanguage()))
      room -= piece.length
    })
    stream.on('end', () => append(entry.outFile, decoder.end()))
  }
  shell.on('close', (exitCode) => {
    entry.isClosed = true
    forgetEnded()
    append(entry.outFile, `\n[exit code ${exitCode ?? '?'}]`)
    report.exitCode = exitCode
    tell(report)
  })
  return started
}

/** Oldest first. */
export function listBackgroundProcesses(): BackgroundProcess[] {
  forgetEnded()
  return [...running.values()]
}

/** Ends the command with all that it has started. False when no such command runs. */
export function stopBackgroundProcess(pid: number): boolean {
  forgetEnded()
  const entry = running.get(pid)
  if (!entry) return false
  running.delete(pid)
  endShell(entry.shell)
  append(entry.outFile, `\n${agentText('background.stopped')}`)
  return true
}

export function killAllBackgroundProcesses(): void {
  forgetEnded()
  for (const { shell } of running.values()) endShell(shell)
  running.clear()
}

/** Of all commands since the program began, oldest first. */
export const backgroundProcessReports = (): readonly ProcessReport[] => reports

/** Hears of every command when it starts and when it ends, until the returned function is called. */
export function onBackgroundProcess(listener: (report: ProcessReport) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** After `server > log &` the shell has closed, but there is still something to stop. */
function forgetEnded(): void {
  for (const { pid, shell, isClosed } of running.values())
    if (isClosed && !hasJobs(shell)) running.delete(pid)
}

function tell(report: ProcessReport): void {
  for (const listener of listeners) {
    try {
      listener(report)
    } catch (error) {
      console.warn('[Background] A listener failed:', errorText(error))
    }
  }
}

function append(path: string, output: string): void {
  try {
    appendFileSync(path, output)
  } catch {
    // a full disk costs the output, not the command
  }
}
