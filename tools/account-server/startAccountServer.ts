/** An account service on loopback. `routes.ts` has what it answers. */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { fieldsOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { Refusal } from './Refusal.ts'
import { routesOf, type ServiceOptions, type ServiceRequest } from './routes.ts'
import { Users } from './Users.ts'

const WEB_PAGES = ['/account.html', '/terms/', '/privacy/']

export interface AccountServerOptions extends ServiceOptions {
  /** What each user may spend. */
  credits?: number
  /** By path: what can be downloaded, such as the market's packages. */
  files?: Record<string, Uint8Array>
  /** A free one when absent. */
  port?: number
}

export interface AccountServer extends AsyncDisposable {
  /** The base address, ending in `/api`. */
  url: string
  users: Users
  /**
   * Filled while the server runs, once a request's body has been read. Downloads and web pages are
   * answered earlier and never get here; a request with an unknown route does.
   */
  requests: ServiceRequest[]
  close(): Promise<void>
}

export async function startAccountServer(options: AccountServerOptions = {}): Promise<AccountServer> {
  const users = new Users(options.credits ?? 300)
  const routes = routesOf(users, options)
  const files = new Map(Object.entries(options.files ?? {}))
  const requests: ServiceRequest[] = []

  async function serve(incoming: IncomingMessage, response: ServerResponse) {
    const { method, headers, url = '' } = incoming
    const [path = ''] = url.split('?')
    // The whole path without its query is the key: `/a.zip?x=1` finds `/a.zip`. A file wins over a
    // web page or route of the same path.
    if (files.has(path)) return response.end(files.get(path))
    if (WEB_PAGES.includes(path))
      return response.end('This stand-in for the account service has no web pages.')

    const bytes = await buffer(incoming)
    // A POST to `/api/x?y=1` becomes `POST /x`. A path without the prefix stays as it is and is
    // refused by the check for `/api/` below.
    const route = `${method} ${path.replace(/^\/api\//, '/')}`
    const token = headers.authorization?.replace(/^Bearer /, '') ?? ''
    const request = { route, headers, token, bytes, body: fieldsOf(parseJson(bytes.toString())) }
    requests.push(request)
    const answer = path.startsWith('/api/') && routes.get(route)
    if (!answer) throw new Refusal(404, 'Unknown request')
    const result = await answer(request, response)
    // A handler that streams has already sent its own headers, and a second `writeHead` would
    // throw.
    return response.headersSent || sendJson(response, 200, result)
  }

  const server = createServer((incoming, response) => {
    // Once the headers are out the status cannot change, so the connection is cut to let the
    // client notice the failure.
    serve(incoming, response).catch((error) => {
      if (response.headersSent) response.destroy()
      else if (error instanceof Refusal) sendJson(response, error.status, error.body)
      else sendJson(response, 502, { error: errorText(error) })
    })
  })
  // Port 0 lets the system choose one, which `address()` knows only after listening has begun. A
  // port in use rejects here.
  await once(server.listen(options.port ?? 0, '127.0.0.1'), 'listening')

  async function close() {
    // The callback waits for open connections to end, so they are cut before the promise is
    // awaited.
    const closed = new Promise((resolve) => server.close(resolve))
    server.closeAllConnections()
    await closed
  }
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`
  return { url, users, requests, close, [Symbol.asyncDispose]: close }
}

function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}
