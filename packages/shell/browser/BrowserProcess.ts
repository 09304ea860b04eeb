/** A running browser, controlled in the DevTools protocol through a pipe: it reads fd 3 and writes fd 4. */
import { type ChildProcess, spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { endProcessTree } from '@larkspan/system/processTree.ts'

/** How long the browser gets to write its profile before it is killed. */
const CLOSE_MS = 5_000

interface Incoming {
  id?: number
  result?: unknown
  error?: { message: string }
  method?: string
  params?: unknown
}

/** Emits each event of the protocol under its name, with its parameters. */
export class BrowserProcess extends EventEmitter {
  /** Resolves when the process is gone, or could not be started. */
  readonly ended: Promise<void>
  readonly #child: ChildProcess
  readonly #unanswered = new Map<number, PromiseWithResolvers<any>>()
  #lastId = 0
  #hasEnded = false

  constructor(program: string, args: string[]) {
    super()
    // In a process group of its own, or Ctrl+C in the terminal would end it before the page has saved.
    // It cannot be left behind: it ends by itself when the pipe closes.
    this.#child = spawn(program, [...args, '--remote-debugging-pipe'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
    })
    for (const pipe of this.#child.stdio) pipe?.on('error', () => {}) // the process's end tells the same

    let unread = ''
    ;(this.#child.stdio[4] as Readable).setEncoding('utf8').on('data', (text: string) => {
      const messages = (unread + text).split('\0')
      unread = messages.pop()!
      for (const message of messages) this.#receive(JSON.parse(message))
    })
    this.ended = new Promise((resolve) => this.#child.on('error', resolve).on('exit', resolve)).then(() => {
      this.#hasEnded = true
      for (const call of this.#unanswered.values()) call.reject(new Error('the browser has ended'))
    })
  }

  get pid(): number | undefined {
    return this.#child.pid
  }

  /** Rejects with the browser's refusal, or when it ends. A call to a page whose process is dead may never settle. */
  call<Answer = void>(method: string, params: object = {}, sessionId?: string): Promise<Answer> {
    if (this.#hasEnded) return Promise.reject(new Error('the browser has ended'))
    const id = ++this.#lastId
    const answer = Promise.withResolvers<Answer>()
    this.#unanswered.set(id, answer)
    ;(this.#child.stdio[3] as Writable).write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return answer.promise
  }

  /** A call whose outcome changes nothing: it fails only when what it was meant for is gone or unknown to this browser. */
  tell(method: string, params: object = {}, sessionId?: string): void {
    this.call(method, params, sessionId).catch(() => {})
  }

  async close(): Promise<void> {
    this.tell('Browser.close')
    const killer = setTimeout(() => this.#child.pid && endProcessTree(this.#child.pid), CLOSE_MS)
    await this.ended
    clearTimeout(killer)
  }

  #receive({ id, result, error, method, params }: Incoming): void {
    if (id === undefined) return void this.emit(method!, params)
    const call = this.#unanswered.get(id)
    this.#unanswered.delete(id)
    if (error) call?.reject(new Error(error.message))
    else call?.resolve(result)
  }
}
