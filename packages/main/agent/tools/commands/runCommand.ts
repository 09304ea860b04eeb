/** A command that a tool waits for. */
import { type ExecOptions, type ExecResult, execCommand } from '@larkspan/engine/commands/execCommand.ts'

/** When a limit has ended it, the output's last line says so: a kill looks like any other failure otherwise. */
export async function runCommand(
  command: string,
  options: ExecOptions,
  signal: AbortSignal,
): Promise<ExecResult> {
  const result = await execCommand(command, { ...options, isCancelled: () => signal.aborted })
  if (!result.overran) return result
  const notes = {
    time: `(命令达到 ${options.timeoutMs} ms 的时间上限，已连同其子进程被终止。可增大 timeoutMs；长时间运行的命令请用 terminal 的 runInBackground。)`,
    output: '(命令输出过多，已连同其子进程被终止。)',
  }
  return { ...result, output: `${result.output}\n${notes[result.overran]}`.trimStart() }
}
