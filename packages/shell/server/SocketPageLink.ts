/** The core's end of the page's WebSocket. One page at a time holds it; a second takes over once the first has saved. */
import { once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import {
  CLOSE_CODES,
  type CoreMessage,
  type PageRequest,
  readFrames,
  toFrames,
} from '@larkspan/core/channels/wire.ts'
import { errorCode, errorText } from '@larkspan/core/result.ts'
import type { WebSocket } from 'ws'
import type { PageLink } from '../types.ts'

const GOODBYE_MS = 500
const PROTOCOL_ERROR = 1002

type Answer = (channel: string, input: unknown) => unknown
/** Answers a request itself, or hands it on to the core's handlers with `pass`. */
type Interceptor = (input: unknown, pass: () => unknown) => unknown

export class SocketPageLink implements PageLink {
  readonly #viewOrigins: string
  readonly #interceptors = new Map<string, Interceptor>()
  readonly #disconnectListeners = new Set<() => void>()
  #socket: WebSocket | undefined
  #lastPing = 0
  #nextConnection = Promise.withResolvers<void>()
  /** Newcomers are admitted one after another. */
  readonly #inTurn = oneAtATime()
  #letPageSave = async () => true
  readonly #answer = Promise.withResolvers<Answer>()

  constructor(viewOrigins: string) {
    this.#viewOrigins = viewOrigins
  }

  onRequest(answer: Answer): void {
    this.#answer.resolve(answer)
  }

  onTakeover(letPageSave: () => Promise<boolean>): void {
    this.#letPageSave = letPageSave
  }

  onDisconnect(listener: () => void): () => void {
    this.#disconnectListeners.add(listener)
    return () => this.#disconnectListeners.delete(listener)
  }

  send(channel: string, ...values: unknown[]): void {
    if (this.#socket) post(this.#socket, { kind: 'event', channel, values })
  }

  async sendMany(channel: string, payloads: unknown[]): Promise<boolean> {
    const socket = this.#socket
    if (!socket) return false
    post(socket, { kind: 'events', channel, payloads })
    const number = ++this.#lastPing
    const { promise: isRead, resolve } = Promise.withResolvers<boolean>()
    const hearPong = (answered: Buffer) => Number(answered) >= number && resolve(true)
    const hearClose = () => resolve(false)
    socket.on('pong', hearPong).on('close', hearClose)
    // A browser answers once it has read what came before, and reads no more than its page takes.
    socket.ping(String(number))
    return isRead.finally(() => socket.off('pong', hearPong).off('close', hearClose))
  }

  isConnected(): boolean {
    return this.#socket !== undefined
  }

  async untilConnected(limitMs: number): Promise<void> {
    if (!this.#socket) await Promise.race([this.#nextConnection.promise, delay(limitMs)])
  }

  /** Lets the desktop layer see a channel's requests before the core's handlers do. */
  intercept(channel: string, interceptor: Interceptor): void {
    this.#interceptors.set(channel, interceptor)
  }

  /** Takes a socket that has passed the server's guard. */
  admit(socket: WebSocket, key: string): void {
    post(socket, { kind: 'key', key })
    void this.#inTurn(async () => {
      if (socket.readyState !== socket.OPEN) return
      if (this.#socket && !(await this.#letPageSave())) return socket.close(CLOSE_CODES.otherPageUnsaved)
      if (socket.readyState !== socket.OPEN) return
      this.#dismiss(CLOSE_CODES.displaced)
      this.#attach(socket)
    })
  }

  /** Tells the page that the program ends, and gives the news a moment to leave. */
  async end(): Promise<void> {
    const socket = this.#socket
    this.#dismiss(CLOSE_CODES.ended)
    if (socket) await Promise.race([once(socket, 'close'), delay(GOODBYE_MS)])
  }

  #attach(socket: WebSocket): void {
    const read = readFrames((request) => this.#serve(socket, toRequest(request)))
    socket.on('message', (data: Buffer, isBinary) => {
      try {
        if (socket === this.#socket) read(isBinary ? data : data.toString())
      } catch (error) {
        console.warn('[Shell] The page sent something that is no request:', errorText(error))
        socket.close(PROTOCOL_ERROR)
      }
    })
    socket.on('close', () => socket === this.#socket && this.#dismiss())
    this.#socket = socket
    post(socket, { kind: 'ready', viewOrigins: this.#viewOrigins })
    this.#nextConnection.resolve()
    this.#nextConnection = Promise.withResolvers()
  }

  #dismiss(code?: number): void {
    if (!this.#socket) return
    this.#socket.close(code)
    this.#socket = undefined
    for (const listener of [...this.#disconnectListeners]) listener()
  }

  async #serve(socket: WebSocket, { id, channel, input }: PageRequest): Promise<void> {
    const answer = await this.#answer.promise
    const pass = () => answer(channel, input)
    const interceptor = this.#interceptors.get(channel) ?? pass
    try {
      post(socket, { kind: 'answer', id, value: await interceptor(input, pass) })
    } catch (error) {
      const code = errorCode(error)
      post(socket, { kind: 'failure', id, message: errorText(error), ...(code && { code }) })
    }
  }
}

function post(socket: WebSocket, message: CoreMessage): void {
  if (socket.readyState === socket.OPEN) for (const frame of toFrames(message)) socket.send(frame)
}

function toRequest(message: unknown): PageRequest {
  const { id, channel, input } = (message ?? {}) as Record<string, unknown>
  if (typeof id !== 'number' || typeof channel !== 'string') throw new Error('expected an id and a channel')
  return { id, channel, input }
}
