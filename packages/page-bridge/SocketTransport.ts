/** Requests and events over the core's one WebSocket, in the order in which they were sent. */
import {
  CHANNELS_PATH,
  CLOSE_CODES,
  type CoreMessage,
  DROPPED_FILES,
  type Frame,
  readFrames,
  SHELL_CHANNELS,
  toFrames,
} from '@larkspan/core/channels/wire.ts'
import { BACK_IN_REACH, type Transport } from './buildBridge.ts'
import { connectionText } from './connectionText.ts'
import { keepKey, keyInAddress, openGuardedSocket } from './guardedSocket.ts'

/** Why the page has no core. Only `lost` mends itself. */
export type Disconnection = keyof typeof CLOSE_CODES | 'refused' | 'lost'

const RECONNECT_MS = 1_000

export class SocketTransport implements Transport {
  /** Known before any request is answered. */
  viewOrigins = ''
  readonly #onConnection: (trouble?: Disconnection) => void
  readonly #listeners = new Map<string, Set<(...values: unknown[]) => void>>()
  readonly #unanswered = new Map<number, PromiseWithResolvers<unknown>>()
  readonly #droppedFiles = new Map<number, File>()
  /** Set while the core takes requests; until then their frames wait in `#unsent`. */
  #socket: WebSocket | undefined
  #unsent: Frame[] = []
  #wasLost = false
  #lastId = 0
  /** The last one for which the core has taken this page's key. */
  #admitted: WebSocket | undefined

  /** `onConnection` hears why the core is out of reach, and hears nothing as the reason when it is back. */
  constructor(onConnection: (trouble?: Disconnection) => void) {
    this.#onConnection = onConnection
    Object.assign(window, { [DROPPED_FILES]: this.#droppedFiles })
    this.#connect()
    // A page that the browser keeps for its Back button cannot answer, and the next one would wait for it.
    addEventListener('pagehide', ({ persisted }) => {
      if (persisted) document.addEventListener('freeze', () => this.#socket?.close(), { once: true })
    })
  }

  async ask(channel: string, input?: unknown): Promise<unknown> {
    const id = ++this.#lastId
    const answer = Promise.withResolvers<unknown>()
    this.#unsent.push(...toFrames({ id, channel, input }))
    this.#unanswered.set(id, answer)
    this.#flush()
    return answer.promise
  }

  listen(channel: string, callback: (...values: any[]) => void): () => void {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(callback))
    return () => listeners.delete(callback)
  }

  async pathOf(file: File): Promise<string> {
    const number = ++this.#lastId
    this.#droppedFiles.set(number, file)
    try {
      return String(await this.ask(SHELL_CHANNELS.pathOfDropped, number))
    } finally {
      this.#droppedFiles.delete(number)
    }
  }

  #connect(): void {
    const socket = openGuardedSocket(CHANNELS_PATH)
    const read = readFrames((message) => this.#receive(message as CoreMessage, socket))
    socket.binaryType = 'arraybuffer'
    socket.onmessage = ({ data }) => read(typeof data === 'string' ? data : new Uint8Array(data))
    socket.onclose = ({ code }) => this.#closed(socket, code)
  }

  #receive(message: CoreMessage, socket: WebSocket): void {
    switch (message.kind) {
      case 'key':
        this.#admitted = socket
        keepKey(message.key)
        break
      case 'ready':
        this.#socket = socket
        this.viewOrigins = message.viewOrigins
        this.#onConnection()
        this.#flush()
        if (this.#wasLost) this.#announce(BACK_IN_REACH, [])
        break
      case 'event':
        this.#announce(message.channel, message.values)
        break
      case 'events':
        for (const payload of message.payloads) this.#announce(message.channel, [payload])
        break
      default: {
        const request = this.#unanswered.get(message.id)
        this.#unanswered.delete(message.id)
        if (message.kind === 'answer') request?.resolve(message.value)
        else request?.reject(Object.assign(new Error(message.message), { code: message.code }))
      }
    }
  }

  #announce(channel: string, values: unknown[]): void {
    for (const listener of [...(this.#listeners.get(channel) ?? [])]) {
      try {
        listener(...values)
      } catch (error) {
        reportError(error)
      }
    }
  }

  #flush(): void {
    if (!this.#socket) return
    for (const frame of this.#unsent.splice(0)) this.#socket.send(frame as string | Uint8Array<ArrayBuffer>)
  }

  async #closed(socket: WebSocket, code: number): Promise<void> {
    // Whether these reached the core is unknown, and a save must never pass for done.
    for (const request of this.#unanswered.values())
      request.reject(new Error(connectionText('connection.interrupted')))
    this.#unanswered.clear()
    this.#unsent = []
    this.#socket = undefined
    this.#wasLost = true
    this.#announce(SHELL_CHANNELS.chooser, [])

    const final = (Object.keys(CLOSE_CODES) as (keyof typeof CLOSE_CODES)[]).find(
      (name) => CLOSE_CODES[name] === code,
    )
    const mayComeBack =
      socket === this.#admitted || (this.#admitted !== undefined && !(await isAnythingServed()))
    const trouble = final ?? (mayComeBack ? 'lost' : 'refused')
    this.#onConnection(trouble)
    if (trouble === 'lost') setTimeout(() => this.#connect(), RECONNECT_MS)
    // A new address pasted into this tab differs only in its fragment, which loads nothing by itself.
    else addEventListener('hashchange', () => keyInAddress() && location.reload())
  }
}

/** The browser does not tell whether a socket met nobody, or a later run of the program, which knows none of the old keys. */
const isAnythingServed = (): Promise<boolean> =>
  fetch('/', { method: 'HEAD', cache: 'no-store' }).then(
    () => true,
    () => false,
  )
