/** One run of a stdio backend, for one project. Whatever ends it fails the requests that wait. */
import type { ChildProcessByStdio } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { StringDecoder } from 'node:string_decoder'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { PluginBackend } from '@larkspan/core/types/plugin.ts'
import { OutputDecoder } from '@larkspan/system/decodeOutput.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { forgetProcess, recordProcess } from '@larkspan/system/pidfiles.ts'
import { closeWithInput, endProcessTree } from '@larkspan/system/processTree.ts'
import { startProgram, writerOf } from '@larkspan/system/startProgram.ts'
import { say } from '../../base/say.ts'
import { appendLog } from '../plugins/appendLog.ts'
import { jsonRpcProtocol } from './jsonRpcProtocol.ts'
import { KconfigProtocol } from './KconfigProtocol.ts'
import type { LineProtocol } from './LineProtocol.ts'

const KILL_AFTER_MS = 2_000
/** Enough for the end of a stack trace, where the cause stands. */
const SHOWN_ERROR_CHARS = 1_000
/** More than any answer has, in one minute or in one line: a program that prints without end would take the core's time. */
const MAX_UNASKED_MB = 128
const MINUTE_MS = 60_000

export class StdioBackend {
  readonly pluginId: string
  readonly projectPath: string
  readonly protocol: LineProtocol
  readonly #child: ChildProcessByStdio<Writable, Readable, Readable>
  /** What it has printed since it last answered, or for a minute. */
  #unasked = { bytes: 0, since: 0 }

  /** The declaration's placeholders are filled already. */
  constructor(pluginId: string, projectPath: string, { command, args = [], cwd, env, rpc }: PluginBackend) {
    this.pluginId = pluginId
    this.projectPath = projectPath
    const child = startProgram(command, args, {
      cwd,
      env: { ...process.env, ...env },
      stdio: 'pipe',
      windowsHide: true,
    })
    this.#child = child
    recordProcess(child.pid)
    // JSON may hold two characters at which Node's `readline` ends a line, and many backends read with that.
    const write = (json: string) => {
      const line = json.replaceAll('\u2028', '\\u2028').replaceAll('\u2029', '\\u2029')
      child.stdin.write(`${line}\n`)
    }
    this.protocol = rpc === 'kconfig' ? new KconfigProtocol(write) : jsonRpcProtocol(write)

    // Not by `readline`, for the same reason, nor by `LineSplitter`, which would cut a configuration of a megabyte.
    const answers = new StringDecoder('utf8')
    let line = ''
    child.stdout.on('data', (chunk: Buffer) => {
      const [rest = '', ...more] = answers.write(chunk).split(/[\r\n]+/)
      line += rest
      for (const next of more) {
        this.#hear(line)
        line = next
      }
    })
    child.stdout.on('end', () => this.#hear(line))
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (chunk: Buffer) => {
        this.#unasked.bytes += chunk.length
        if (this.#unasked.bytes > MAX_UNASKED_MB * 2 ** 20) this.#cutOff()
      })
    const decoder = new OutputDecoder(writerOf(child))
    let lastErrors = ''
    child.stderr.on('data', (chunk: Buffer) => {
      const text = decoder.write(chunk)
      lastErrors = (lastErrors + text).slice(-SHOWN_ERROR_CHARS)
      appendLog(pluginId, text.trim())
    })
    child.stdin.on('error', () => {}) // it has just ended, and `close` says so
    child.on('error', (error: NodeJS.ErrnoException) => {
      const isMissing = error.code === 'ENOENT' && (!cwd || isFolder(cwd))
      const reason = isMissing ? say('cli.noProgram', { command }) : error.message
      this.protocol.failAll(say('stdio.failed', { error: reason }))
    })
    child.on('exit', () => forgetProcess(child.pid))
    child.on('close', () => this.protocol.failAll(`${say('stdio.ended')}\n${lastErrors}`.trim()))
  }

  get isRunning(): boolean {
    const { pid, exitCode, signalCode } = this.#child
    return pid !== undefined && exitCode === null && signalCode === null
  }

  #hear(line: string): void {
    const message = parseJson(line)
    const isAnswer = isRecord(message) && this.protocol.receive(message)
    if (isAnswer || Date.now() - this.#unasked.since > MINUTE_MS)
      this.#unasked = { bytes: 0, since: Date.now() }
  }

  #cutOff(): void {
    this.protocol.failAll(say('stdio.tooMuchOutput', { limit: MAX_UNASKED_MB }))
    if (this.isRunning) endProcessTree(this.#child.pid!)
    // What is still on its way would hold the core up too.
    this.#child.stdout.destroy()
    this.#child.stderr.destroy()
  }

  /** Asks it to end, with all that it started, and kills it if it does not. */
  async stop(): Promise<void> {
    this.protocol.failAll(say('stdio.stopped'))
    if (!this.isRunning) return
    const closed = closeWithInput(this.#child.pid!, KILL_AFTER_MS)
    this.#child.stdin.end()
    await closed
    forgetProcess(this.#child.pid)
  }
}
