/** A command that a tool waits for. */
import { type ExecOptions, type ExecResult, execCommand } from '@larkspan/engine/commands/execCommand.ts'
import { say } from '../../../base/say.ts'

/** When a limit has ended it, the output's last line says so: a kill looks like any other failure otherwise. */
export async function runCommand(
  command: string,
  options: ExecOptions & { timeoutMs: number },
  signal: AbortSignal,
): Promise<ExecResult> {
  const result = await execCommand(command, { ...options, isCancelled: () => signal.aborted })
  if (!result.overran) return result
  const note =
    result.overran === 'time'
      ? say('terminal.overranTime', { timeoutMs: options.timeoutMs })
      : say('terminal.overranOutput')
  return { ...result, output: `${result.output}\n${note}`.trimStart() }
}
