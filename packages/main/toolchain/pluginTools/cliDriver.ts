/** Runs the command lines of a plugin's `cli` binding, one after the other and without a shell. */
import { resolve } from 'node:path'
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { CliBlock, CliStep } from '@larkspan/core/types/plugin.ts'
import { compilerEnv } from '@larkspan/system/compilerTemp.ts'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { startProgram } from '@larkspan/system/startProgram.ts'
import { say } from '../../base/say.ts'
import {
  expandEnv,
  expandPlaceholders,
  findUnresolved,
  type PlaceholderValues,
} from '../plugins/expandPlaceholders.ts'

const DEFAULT_TIMEOUT_MS = 30_000
/** A detached program that has not ended by then counts as started. */
const DETACHED_GRACE_MS = 150

/** What the user can do about a placeholder without a value. */
const HINTS: [placeholder: string, hint: MainTextKey][] = [
  ['defaultPort', 'pluginTools.missing.port'],
  ['defaultFQBN', 'pluginTools.missing.board'],
  ['projectPath', 'pluginTools.missing.project'],
  ['defaultArtifact', 'pluginTools.missing.firmware'],
  ['settings.toolchain.active.path', 'pluginTools.missing.toolchain'],
  ['', 'pluginTools.missing.other'],
]

export interface CliContext {
  /** The working folder, and what a relative one starts from. */
  workspacePath: string
  values: PlaceholderValues
  signal: AbortSignal
  /** Hears standard output as it comes, in whole lines: a flood may bring thousands at a time. */
  onStream?: (lines: string) => void
  /** Hears at the end of each step what it has written to standard error, also where the step was ended. */
  onErrorOutput?: (text: string) => void
}

export interface FinishedCommand {
  succeeded: boolean
  /** Absent when a signal ended the program. */
  code?: number
  stdout: string
  /** Standard output, then standard error. */
  output: string
  /** Where the last step ran. */
  cwd: string
}

/** The last step's verdict with the output of all that ran, or why a step did not run to its end. */
export type CliRun = FinishedCommand | { error: string; limit?: 'time' | 'output' }

interface Command {
  program: string
  args: string[]
  cwd: string
  env: NodeJS.ProcessEnv
}

/** Runs the block's `steps`, or else its own command, up to the first that fails. Never throws. */
export async function runCliSteps(block: CliBlock, context: CliContext): Promise<CliRun> {
  const runs: FinishedCommand[] = []
  for (const step of block.steps?.length ? block.steps : [block]) {
    const run = await runStep(step, context)
    if ('error' in run) return run
    runs.push(run)
    if (!run.succeeded) break
  }
  const joined = (part: 'stdout' | 'output') =>
    runs
      .map((run) => run[part])
      .join('\n')
      .trim()
  return { ...runs.at(-1)!, stdout: joined('stdout'), output: joined('output') }
}

async function runStep(step: CliStep, context: CliContext): Promise<CliRun> {
  if (context.signal.aborted) return { error: say('cli.cancelled') }
  try {
    const command = prepareCommand(step, context)
    if ('error' in command) return command
    return await (step.detached ? launchDetached(command) : runToEnd(command, step, context))
  } catch (error) {
    return { error: `Error: ${say('cli.notStarted', { error: errorText(error) })}` }
  }
}

/** The step with its placeholders filled in. */
export function prepareCommand(
  step: CliStep,
  { values, workspacePath }: Pick<CliContext, 'values' | 'workspacePath'>,
): Command | { error: string } {
  const { command = [], cwd = '' } = step
  if (command.length === 0) return { error: `Error: ${say('cli.empty')}` }
  const element = findUnresolved(command, values)
  if (element) {
    const [, hint] = HINTS.find(([placeholder]) => element.includes(placeholder))!
    return { error: `Error: ${say('pluginTools.unresolved', { element, hint: say(hint) })}` }
  }
  const folder = findUnresolved([cwd], values)
  if (folder) return { error: `Error: ${say('pluginTools.unresolvedFolder', { folder })}` }

  const expand = (text: string) => expandPlaceholders(text, values)
  const [program, ...args] = command.map(expand)
  if (!program) return { error: `Error: ${say('cli.noProgram', { command: command[0]! })}` }
  // A detached program outlives this process, and may need its files for longer.
  const env = { ...(step.detached ? process.env : compilerEnv()), ...expandEnv(step.env, expand) }
  return { program, args, cwd: resolve(workspacePath, expand(cwd)), env }
}

async function runToEnd(
  { program, args, cwd, env }: Command,
  step: CliStep,
  { signal, onStream, onErrorOutput }: CliContext,
): Promise<CliRun> {
  const timeoutMs = step.timeoutMs || DEFAULT_TIMEOUT_MS
  let unfinished = ''
  function stream(text: string) {
    const end = text.lastIndexOf('\n') + 1
    if (end > 0) onStream?.((unfinished + text.slice(0, end)).replaceAll('\r\n', '\n'))
    unfinished = end > 0 ? text.slice(end) : unfinished + text
  }
  let errorOutput = ''
  const run = await runProcess(program, args, {
    cwd,
    env,
    signal,
    timeoutMs,
    onOutput(text, from) {
      if (from === 'stdout') stream(text)
      else if (onErrorOutput) errorOutput += text
    },
  })
  if (unfinished.trim()) stream('\n')
  if (errorOutput) onErrorOutput?.(run.ok ? run.stderr : errorOutput)
  if (!run.ok) {
    if (run.reason === 'cancelled') return { error: say('cli.cancelled') }
    if (run.reason === 'timedOut')
      return { error: `Error: ${say('cli.timedOut', { timeoutMs })}`, limit: 'time' }
    if (run.reason === 'tooMuchOutput') return { error: `Error: ${run.error}`, limit: 'output' }
    return { error: `Error: ${say('cli.failed', { error: run.error })}` }
  }
  const code = run.code < 0 ? undefined : run.code
  return {
    succeeded: code !== undefined && (step.successCodes ?? [0]).includes(code),
    code,
    stdout: run.stdout,
    output: `${run.stdout}\n${run.stderr}`.trim(),
    cwd,
  }
}

/** The program outlives the run and this process. */
function launchDetached({ program, args, cwd, env }: Command): Promise<CliRun> {
  const started = (output: string) => ({ succeeded: true, code: 0, stdout: '', output, cwd })
  return new Promise((resolve, reject) => {
    const child = startProgram(program, args, { cwd, env, detached: true, stdio: 'ignore' })
    child.unref()
    child.on('error', reject)
    child.on('exit', (code) => {
      if (code === 0) resolve(started(say('cli.launched')))
      if (code) resolve({ error: `Error: ${say('cli.endedAtOnce', { code })}` })
    })
    setTimeout(() => resolve(started(say('cli.started', { pid: child.pid ?? '?' }))), DETACHED_GRACE_MS)
  })
}
