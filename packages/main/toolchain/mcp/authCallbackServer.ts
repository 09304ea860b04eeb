/** Where the browser brings the code of a sign-in. It listens on 127.0.0.1 from the first sign-in on. */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Result } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'

/** One sign-in. Its `state` works once, and only until the flow is disposed of. */
export interface AuthFlow extends Disposable {
  redirectUrl: string
  state: string
  answer: Promise<Result<{ code: string }>>
}

const waiting = new Map<string, (answer: Result<{ code: string }>) => void>()
let server: Server | undefined

export async function openAuthFlow(): Promise<AuthFlow> {
  // An `import` of this module would load Node's whole HTTP client as the program starts.
  const { createServer } = process.getBuiltinModule('node:http')
  const listener = (server ??= createServer(handle).listen(0, '127.0.0.1').unref())
  if (!listener.listening) await once(listener, 'listening')
  const state = randomBytes(16).toString('hex')
  return {
    redirectUrl: `http://127.0.0.1:${(listener.address() as AddressInfo).port}/callback`,
    state,
    answer: new Promise((resolve) => waiting.set(state, resolve)),
    [Symbol.dispose]: () => void waiting.delete(state),
  }
}

export function closeAuthCallbackServer(): void {
  server?.close()
  server = undefined
}

function handle(request: IncomingMessage, response: ServerResponse): void {
  const url = URL.parse(request.url ?? '', 'http://127.0.0.1')
  if (url?.pathname !== '/callback') return void response.writeHead(404).end('Not Found')
  const { state = '', code, error } = Object.fromEntries(url.searchParams)
  const deliver = waiting.get(state)
  if (!deliver) return void response.writeHead(400).end('Bad Request')
  waiting.delete(state)
  if (error || !code) {
    deliver({ ok: false, error: error ? say('mcp.auth.denied', { error }) : say('mcp.auth.noCode') })
    return void response.writeHead(400).end('Authorization failed')
  }
  deliver({ ok: true, code })
  response
    .writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
    .end(
      `<!doctype html><h2 style="margin-top:40vh;text-align:center;font-family:system-ui">${say('mcp.auth.done')}</h2>`,
    )
}
