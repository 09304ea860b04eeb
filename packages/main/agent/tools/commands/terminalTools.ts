/** `terminal` and `stop_background`: command lines in the system's shell, waited for or left running. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { isFailedToolResultText } from '@larkspan/core/agent/toolResultFailure.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { ToolCallResult } from '@larkspan/core/types/chat.ts'
import {
  listBackgroundProcesses,
  startBackgroundProcess,
  stopBackgroundProcess,
} from '@larkspan/engine/commands/backgroundProcesses.ts'
import { checkDangerous, isRiskyCommand } from '@larkspan/engine/commands/commandRisk.ts'
import { isQuery } from '@larkspan/engine/commands/isReadOnlyCommand.ts'
import { isTestOrBuild } from '@larkspan/engine/verification/verificationCommands.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { boundedArg } from '../../../base/tools/boundedArg.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { missingArgError, trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { runCommand } from './runCommand.ts'
import { type ShellRun, tameQuery } from './tameQuery.ts'

/** Models try these on Windows too; for each there is advice. */
const UNIX_COMMANDS = [
  ...(['rm', 'ls', 'cat', 'cp', 'mv', 'pwd', 'touch'] as const),
  ...(['grep', 'find', 'chmod', 'diff', 'tail', 'head'] as const),
]

const THE_SHELL =
  process.platform === 'win32'
    ? 'The shell is Windows cmd.exe: Unix commands (ls, cat, rm) are rejected, and so are commands of several lines (join them with &&, use several -m, or run a script from a file).'
    : `The shell is /bin/sh on ${process.platform === 'darwin' ? 'macOS' : 'Linux'}.`

export const terminalTool: AgentTool = {
  name: 'terminal',
  description: `Run a shell command in the workspace: to run and verify code, inspect the environment, install packages or use git. ${THE_SHELL} It runs in the workspace root; for another folder give cwd. Do not begin the command with cd: the user would be asked about each such command anew. Destructive commands are blocked. Set runInBackground for a long-running command: the call returns an output file to read. To compile or upload, use the dedicated tools.`,
  parameters: schema.object(
    {
      command: schema.string('The command line.'),
      cwd: schema.string('The working folder, relative to the workspace (default: the workspace root).'),
      timeoutMs: schema.integer('The time limit in milliseconds (default 30000, max 3600000).'),
      runInBackground: schema.boolean('Start it without waiting for its end (default false).'),
    },
    ['command'],
  ),
  run: (args, run) =>
    runTerminal(args, run).catch((error) => ({
      ...toolError(errorText(error)),
      render: { kind: 'error', message: errorText(error) },
    })),
}

export const stopBackgroundTool: AgentTool = {
  name: 'stop_background',
  description:
    'Stop a background process that terminal has started, by pid (the number that terminal has reported) or by output_file. With neither, the running ones are listed.',
  parameters: schema.object({
    pid: schema.integer('The process id that terminal reported.'),
    output_file: schema.string('The path of the output file that terminal reported.'),
  }),
  run(args) {
    const running = listBackgroundProcesses()
    const pid =
      boundedArg(args.pid, 0, 0, Infinity) ||
      running.find(({ outFile }) => outFile && outFile === args.output_file)?.pid
    if (pid) {
      return stopBackgroundProcess(pid)
        ? say('background.stopped', { pid })
        : toolError(say('background.notFound', { pid }))
    }
    if (running.length === 0) return say('background.none')
    const list = running.map(({ pid, cmd, outFile }) => `pid ${pid} ${cmd} → ${outFile}`).join('\n')
    return toolError(say('background.which', { list }))
  },
}

async function runTerminal(args: ToolArgs, { resolvePath, signal }: ToolRun): Promise<ToolCallResult> {
  const command = trimmedArg(args.command)
  const refusal = refusalOf(command)
  if (refusal) return refusal
  const cwd = resolvePath(trimmedArg(args.cwd))
  if (!isFolder(cwd)) return toolError(say('terminal.noFolder', { cwd }))
  const isLeftRunning = args.runInBackground === true
  if (isLeftRunning && isRiskyCommand(command, cwd)) return toolError(say('background.tooRisky'))
  const looksOnly = isQuery(command)
  const shellRun: ShellRun = looksOnly ? await tameQuery(command, cwd) : { command }
  if (isLeftRunning) return runInBackground(shellRun, cwd, signal)

  const timeoutMs = boundedArg(args.timeoutMs, 30_000, 1000, 3_600_000)
  const options = { cwd, timeoutMs, env: shellRun.env }
  const { success, code, output: printed } = await runCommand(shellRun.command, options, signal)
  const output = printed || say('output.none')
  const text = `CMD ${success ? 'OK' : 'FAILED'} (exit ${code ?? '?'}):\n${output}`
  return {
    text,
    // Of `npm test | tail` the exit code says nothing, but its output does.
    failed: !success || (isTestOrBuild(command) && isFailedToolResultText(text, 'terminal')),
    render: { kind: 'terminal', command, exitCode: code ?? undefined, output, ok: success, looksOnly },
  }
}

function refusalOf(command: string): FailedCall | undefined {
  if (!command) return missingArgError('terminal', 'command', say('terminal.whichCommand'))
  const [word = ''] = command.toLowerCase().split(/\s/, 1)
  const foreign = process.platform === 'win32' && UNIX_COMMANDS.find((command) => command === word)
  if (foreign) {
    const advice = say(`terminal.insteadOf.${foreign}`)
    return toolError(say('terminal.unixCommand', { command: foreign, advice }))
  }
  const danger = checkDangerous(command)
  return danger ? toolError(say('terminal.dangerous', { danger })) : undefined
}

async function runInBackground(
  { command, env }: ShellRun,
  cwd: string,
  signal: AbortSignal,
): Promise<ToolCallResult> {
  signal.throwIfAborted()
  const { pid, outFile } = await startBackgroundProcess(command, cwd, env)
  return say('background.started', { pid, command, file: outFile })
}
