/** One run of a hook's program: a JSON document goes in, one comes out. Nothing that the program does throws here. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { type Fields, fieldsOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ToolHookConfig } from '@larkspan/core/types/hooks.ts'
import { OutputDecoder } from '@larkspan/system/decodeOutput.ts'
import { endProcessTree } from '@larkspan/system/processTree.ts'
import { runsBatchFile, startProgram, writerOf } from '@larkspan/system/startProgram.ts'

export const DEFAULT_HOOK_TIMEOUT_MS = 10_000
const MAX_HOOK_OUTPUT = 512 * 1024
const MAX_LOGGED_CHARS = 300
const CANCEL_POLL_MS = 100

export interface HookRun {
  /** It ended in time with code 0 and printed JSON or nothing. */
  ok: boolean
  /** What it printed, whatever its exit code. */
  data: Fields
}

const FAILED: HookRun = { ok: false, data: {} }

export async function runHook(
  hook: ToolHookConfig,
  input: object,
  isCancelled: () => boolean,
): Promise<HookRun> {
  if (isCancelled()) return FAILED
  try {
    const child = startProgram(hook.command.trim(), hook.args ?? [], { windowsHide: true })
    child.stdin.on('error', () => {}) // the program may end without reading its input
    child.stdin.end(JSON.stringify(input))
    const [stdout, stderr] = [collect(child, 'stdout'), collect(child, 'stderr')]
    const code = await waitForExit(child, hook, isCancelled)
    if (code === 'killed') return FAILED

    const complaint = cutText(stderr.text.trim(), MAX_LOGGED_CHARS)
    if (code !== 0 && complaint) console.warn(`[Hooks] ${hook.name} 退出码 ${code}: ${complaint}`)
    const output = parseJson(stdout.text || '{}')
    return { ok: code === 0 && output !== undefined, data: fieldsOf(output) }
  } catch (error) {
    console.warn(`[Hooks] 启动失败 ${hook.name}: ${errorText(error)}`)
    return FAILED
  }
}

/** The program alone is killed: a hook may start something that is meant to outlive it. */
async function waitForExit(
  child: ChildProcessWithoutNullStreams,
  { name, timeoutMs }: ToolHookConfig,
  isCancelled: () => boolean,
): Promise<number | null | 'killed'> {
  const ending = Promise.withResolvers<number | null | 'killed'>()
  child.on('error', ending.reject).on('close', ending.resolve)
  const kill = () => {
    if (child.pid && runsBatchFile(child)) endProcessTree(child.pid)
    else child.kill('SIGKILL')
    for (const stream of [child.stdin, child.stdout, child.stderr]) stream.destroy()
    ending.resolve('killed')
  }
  const limitMs = timeoutMs && timeoutMs > 0 ? timeoutMs : DEFAULT_HOOK_TIMEOUT_MS
  const limit = setTimeout(() => {
    console.warn(`[Hooks] ${name} 超时（${limitMs}ms）`)
    kill()
  }, limitMs)
  const poll = setInterval(() => isCancelled() && kill(), CANCEL_POLL_MS)
  try {
    return await ending.promise
  } finally {
    clearTimeout(limit)
    clearInterval(poll)
  }
}

function collect(child: ChildProcessWithoutNullStreams, stream: 'stdout' | 'stderr'): { text: string } {
  const output = { text: '' }
  const decoder = new OutputDecoder(writerOf(child))
  const add = (piece: string) => {
    if (output.text.length < MAX_HOOK_OUTPUT) output.text += piece
  }
  child[stream].on('data', (piece: Buffer) => add(decoder.write(piece))).on('end', () => add(decoder.end()))
  return output
}
