/** The internal service `serialLog`. Without a `port` argument each method works on the chosen port. */
import { say } from '../../base/say.ts'
import { sendToolProgress } from '../../base/tools/sendToolProgress.ts'
import {
  type InternalMethod,
  type ToolArgs,
  type ToolContext,
  textArg,
} from '../../base/tools/toolContext.ts'
import { analyzeCrash, crashReport } from './analyzeCrash.ts'
import { type SerialLogReply, serialLogService } from './SerialLogService.ts'

const NO_PORT = 'Error: 未指定串口。'

export const serialLogTools = {
  open: async (args, context) => {
    const port = portOf(args, context)
    if (!port) return `${NO_PORT}用 list_ports 查看可用串口，或先 select_port。`
    const reply = await serialLogService.open(port, Number(args.baud) || 115200)
    if (reply.ok) sendToolProgress('serial_log_open', 'done', say('ai.progress.serialLogOpened', { port }))
    return textOf(reply)
  },

  tail: (args, context) => {
    const port = portOf(args, context)
    if (!port) return NO_PORT
    const lines = serialLogService.tail(port, Number(args.line) || 50)
    if (lines.length === 0) return whyNoLines(port)
    return asOfNow(port, `串口 ${port} 最近 ${lines.length} 行日志：`, ...lines)
  },

  grep: async (args, context) => {
    const port = portOf(args, context)
    const pattern = textArg(args.pattern).trim()
    if (!port || !pattern) return 'Error: 需要 port 和 pattern。'
    const lines = await serialLogService.grep(port, pattern, Number(args.max) || 30, context.signal)
    if (lines.length === 0 && serialLogService.tail(port, 1).length === 0) return whyNoLines(port)
    if (lines.length === 0) return asOfNow(port, `串口 ${port} 日志中未找到 "${pattern}"`)
    return asOfNow(port, `串口 ${port} 日志匹配 "${pattern}" ${lines.length} 行：`, ...lines)
  },

  send: async (args, context) => {
    const port = portOf(args, context)
    const data = textArg(args.data)
    if (!port) return NO_PORT
    return data ? textOf(await serialLogService.send(port, data)) : 'Error: data 不能为空。'
  },

  close: async (args, context) => {
    const port = portOf(args, context)
    if (!port) return NO_PORT
    const wasOpen = await serialLogService.close(port)
    return wasOpen ? `已关闭串口 ${port} 的日志会话。` : `串口 ${port} 没有运行中的日志会话。`
  },

  analyzeCrash: (args, context) => {
    const port = portOf(args, context)
    if (!port) return '未识别到已知崩溃特征。先用 serial_log_open 打开串口并复现崩溃，再用 analyze_crash。'
    const lines = serialLogService.tail(port, 500)
    if (lines.length === 0) return whyNoLines(port, '并复现崩溃')
    const matches = analyzeCrash(lines)
    if (matches.length === 0)
      return asOfNow(port, `串口 ${port} 的${say('crash.none')}可先用 serial_grep 检索可疑关键字。`)
    return asOfNow(port, crashReport(`在串口日志中识别到 ${matches.length} 处崩溃特征（${port}）：`, matches))
  },
} satisfies Record<string, InternalMethod>

/** What was read, and why nothing newer has come since, if that is so. */
const asOfNow = (port: string, ...lines: string[]) =>
  [...lines, serialLogService.whyNotRecording(port)].filter((line) => line !== undefined).join('\n')

/** A model that is told to open a log which it has just opened does so again and again. */
const whyNoLines = (port: string, andThen = '') =>
  serialLogService.whyNotRecording(port) ??
  (serialLogService.isRecording(port)
    ? say('serialLog.nothingYet', { port })
    : `串口 ${port} 暂无日志（先 serial_log_open 开启后台记录${andThen}）`)

const portOf = (args: ToolArgs, { scope }: ToolContext) => (textArg(args.port) || scope.port).trim()
const textOf = ({ ok, message }: SerialLogReply) => (ok ? `OK. ${message}` : `Error: ${message}`)
