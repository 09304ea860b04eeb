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
import { isReadOnlyCommand } from '@larkspan/engine/commands/isReadOnlyCommand.ts'
import { isTestOrBuild } from '@larkspan/engine/verification/verificationCommands.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { boundedArg, invalidArgsError, trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { runCommand } from './runCommand.ts'
import { type ShellRun, tameQuery } from './tameQuery.ts'

const WINDOWS_HINTS = new Map([
  [
    'rm',
    '删除整个目录用 delete_folder / uninstall_library（单次确认），不要逐个删文件；删单个文件用 delete_file',
  ],
  ['ls', '用 dir 或 list_files 工具查看目录内容'],
  ['cat', '用 type 或 read_file 工具查看文件内容'],
  ['cp', '用 copy'],
  ['mv', '用 move'],
  ['pwd', '用 cd'],
  ['touch', '用 type nul > file 或 write_file'],
  ['grep', '用 findstr 或 search_files 工具'],
  ['find', '用 dir /s /b 或 list_files'],
  ['chmod', 'Windows 无此命令'],
  ['diff', '用 fc'],
  ['tail', '用 powershell Get-Content -Tail'],
  ['head', '用 powershell Get-Content -TotalCount'],
])

const THE_SHELL =
  process.platform === 'win32'
    ? 'The shell is Windows cmd.exe: Unix commands (ls, cat, rm) are rejected.'
    : `The shell is /bin/sh on ${process.platform === 'darwin' ? 'macOS' : 'Linux'}.`

export const terminalTool: AgentTool = {
  name: 'terminal',
  description: `Run a shell command in the workspace: to run and verify code, inspect the environment, install packages or use git. ${THE_SHELL} cwd defaults to the workspace root. Destructive commands are blocked. Set runInBackground for a long-running command: the call returns an output file to read. To compile or upload, use the dedicated tools.`,
  parameters: schema.object(
    {
      command: schema.string('The command line.'),
      cwd: schema.string('The working folder, relative to the workspace (default: the workspace root).'),
      timeoutMs: schema.integer('The time limit in milliseconds (default 30000, max 300000).'),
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
    'Stop a background process that terminal has started, by pid (the number reported as "后台已启动 (pid N)") or by output_file. With neither, the running ones are listed.',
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
        ? `已停止后台进程 pid ${pid}。`
        : toolError(`未找到后台进程 pid ${pid}（可能已结束或被移除）`)
    }
    if (running.length === 0) return '当前没有后台进程。'
    const list = running.map(({ pid, cmd, outFile }) => `pid ${pid} ${cmd} → ${outFile}`).join('\n')
    return toolError(
      `未指定有效的 pid 或 output_file。当前后台进程：\n${list}\n（传 pid=N 或 output_file="路径" 停止指定进程）`,
    )
  },
}

async function runTerminal(args: ToolArgs, { resolvePath, signal }: ToolRun): Promise<ToolCallResult> {
  const command = trimmedArg(args.command)
  const refusal = refusalOf(command)
  if (refusal) return refusal
  const cwd = resolvePath(trimmedArg(args.cwd))
  if (!isFolder(cwd)) return toolError(`cwd 不存在: ${cwd}`)
  const shellRun: ShellRun = isReadOnlyCommand(command) ? await tameQuery(command, cwd) : { command }
  if (args.runInBackground === true) return runInBackground(shellRun, cwd, signal)

  const timeoutMs = boundedArg(args.timeoutMs, 30_000, 1000, 300_000)
  const options = { cwd, timeoutMs, env: shellRun.env }
  const { success, code, output: printed } = await runCommand(shellRun.command, options, signal)
  const output = printed || '(无输出)'
  const text = `CMD ${success ? 'OK' : 'FAILED'} (exit ${code ?? '?'}):\n${output}`
  return {
    text,
    // Of `npm test | tail` the exit code says nothing, but its output does.
    failed: !success || (isTestOrBuild(command) && isFailedToolResultText(text, 'terminal')),
    render: { kind: 'terminal', command, exitCode: code ?? undefined, output, ok: success },
  }
}

function refusalOf(command: string): FailedCall | undefined {
  if (!command) {
    return invalidArgsError(
      'terminal',
      'command 不能为空',
      '提供要执行的命令，如 "python main.py" 或 "node --version"。',
    )
  }
  const [word = ''] = command.toLowerCase().split(/\s/, 1)
  const hint = process.platform === 'win32' && WINDOWS_HINTS.get(word)
  if (hint) return toolError(`运行环境是 Windows cmd.exe，"${word}" 是 Unix 命令，不存在。${hint}。`)
  const danger = checkDangerous(command)
  return danger ? toolError(`命令包含危险操作 "${danger}"，已拒绝。`) : undefined
}

async function runInBackground(
  { command, env }: ShellRun,
  cwd: string,
  signal: AbortSignal,
): Promise<ToolCallResult> {
  if (isRiskyCommand(command)) {
    return toolError(
      '该命令属高风险（破坏性/内联代码执行），不允许后台运行。请移除 runInBackground 使用普通执行以进入确认流程。',
    )
  }
  signal.throwIfAborted()
  const { pid, outFile } = await startBackgroundProcess(command, cwd, env)
  return [
    `后台已启动 (pid ${pid})，命令: ${command}`,
    `输出实时写入 ${outFile}（进程运行期间可 read_file 查看进度；完成后文件末尾含 exit code）`,
    '等待完成可用 read_file 轮询该文件。',
    `停止该后台进程可用 stop_background(pid=${pid}) 或 stop_background(output_file=...) 。`,
  ].join('\n')
}
