/**
 * The program's one server, on 127.0.0.1. It answers only to the host names that it was told, which keeps out a
 * rebound name, and opens a socket only to the page's own origin showing a key, which keeps out foreign pages and
 * other processes.
 */
import { once } from 'node:events'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { type AddressInfo, BoundSocket } from 'node:net'
import type { Duplex } from 'node:stream'
import type { WebSocket, WebSocketServer } from 'ws'

// The browser cannot start before the port is known, so all that is loaded until then delays the window.
// An `import` of this module would read each of its exports, and so load Node's whole HTTP client.
const { createServer } = process.getBuiltinModule('node:http')

/** The window's browser maps this name to the server's port, so what the page stores survives a change of port. */
export const WINDOW_HOST = 'larkspan.localhost'
/** Project files travel whole in one message. */
const MAX_MESSAGE_BYTES = 512 * 1024 * 1024

export type Respond = (request: IncomingMessage, response: ServerResponse) => void | Promise<void>
/** `key` is the lasting key with which the same page can come again. */
type AcceptSocket = (socket: WebSocket, key: string) => void

/** Loads Node's cryptography when it is first called, which is after the browser has started. */
export const newSecret = (): string => process.getBuiltinModule('node:crypto').randomBytes(24).toString('hex')

export class LoopbackServer {
  readonly http = createServer((request, response) => this.#respond(request, response))
  readonly #isReady = Promise.withResolvers<void>()
  readonly #sites: { isFor: (host: string) => boolean; respond: Respond }[] = []
  readonly #socketPaths = new Map<string, AcceptSocket>()
  readonly #oneTimeKeys = new Set<string>()
  readonly #lastingKeys = new Set<string>()
  #isHeldByWindow = async (_key: string) => false
  #webSockets: WebSocketServer | undefined
  port = 0

  /** On any other port where this one is taken. */
  async listen(preferredPort: number): Promise<void> {
    this.http.on('upgrade', (request, connection, head) => this.#upgrade(request, connection, head))
    // Given a host, `listen` first takes 10 ms to see that it is no IPv6 address.
    const listenOn = async (port: number) =>
      once(this.http.listen(new BoundSocket({ host: '127.0.0.1', port })), 'listening')
    await listenOn(preferredPort).catch(() => listenOn(0))
    this.port = (this.http.address() as AddressInfo).port
  }

  /** The page's hosts: the window's, and the one for any other browser. */
  get pageHosts(): [window: string, anyBrowser: string] {
    return [WINDOW_HOST, `127.0.0.1:${this.port}`]
  }

  /** The page's address for any browser, with a key that works once. */
  newAddress(): string {
    const key = newSecret()
    this.#oneTimeKeys.add(key)
    return `http://${this.pageHosts[1]}/#key=${key}`
  }

  /** The window's page makes its first key itself; `isHeld` asks the window whether that page holds it. */
  vouchForKeys(isHeld: (key: string) => Promise<boolean>): void {
    this.#isHeldByWindow = isHeld
  }

  /** Until this is called, who asks for a file is kept waiting. */
  answer(): void {
    this.#isReady.resolve()
  }

  /** Answers the requests whose `Host` header passes the test. */
  serve(isFor: (host: string) => boolean, respond: Respond): void {
    this.#sites.push({ isFor, respond })
  }

  acceptSockets(path: string, accept: AcceptSocket): void {
    this.#socketPaths.set(path, accept)
  }

  close(): void {
    for (const socket of this.#webSockets?.clients ?? []) socket.terminate()
    this.http.close()
    this.http.closeAllConnections()
  }

  async #respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    await this.#isReady.promise
    const site = this.#sites.find(({ isFor }) => isFor(request.headers.host ?? ''))
    try {
      if (site) await site.respond(request, response)
      else response.writeHead(403).end('forbidden')
    } catch {
      // A malformed address or a file that went away: the status tells the one who asked.
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end('error')
    }
  }

  async #upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): Promise<void> {
    const { host = '', origin, 'sec-websocket-protocol': offered = '' } = request.headers
    // In development Vite listens here too, for a socket that it guards itself.
    if (offered.startsWith('vite-') && this.http.listenerCount('upgrade') > 1) return

    const accept = this.#socketPaths.get(request.url ?? '')
    const isOwnPage = this.pageHosts.includes(host) && origin === `http://${host}`
    connection.on('error', () => {}) // the other side may hang up before it is answered
    const key = accept && isOwnPage && (await this.#redeem(offered.split(/\s*,\s*/)))
    if (!key) {
      connection.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
      return
    }
    const { WebSocketServer } = await import('ws')
    this.#webSockets ??= new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES })
    this.#webSockets.handleUpgrade(request, connection, head, (socket) => {
      socket.on('error', (error) => console.warn('[Shell] A socket failed:', error.message))
      accept(socket, key)
    })
  }

  /** The lasting key of who shows these: the one among them, or a new one for a one-time key, which is then used up. */
  async #redeem(shown: string[]): Promise<string | undefined> {
    if (shown.some((key) => this.#oneTimeKeys.delete(key))) return this.#keep(newSecret())
    const known = shown.find((key) => this.#lastingKeys.has(key))
    if (known || !shown[0]) return known
    return (await this.#isHeldByWindow(shown[0]).catch(() => false)) ? this.#keep(shown[0]) : undefined
  }

  #keep(key: string): string {
    this.#lastingKeys.add(key)
    return key
  }
}
