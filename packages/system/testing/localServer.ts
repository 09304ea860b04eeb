import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'

export interface SeenRequest {
  path: string
  headers: IncomingHttpHeaders
  body: string
}

export interface Served {
  status?: number
  headers?: Record<string, string>
  /** A record is sent as JSON. */
  body?: string | Uint8Array | object
}

/** A web server that lasts for the running test. Where `answer` gives nothing, the response is left to it. */
export async function localServer(
  answer: (request: SeenRequest, response: ServerResponse) => Served | undefined,
) {
  const requests: SeenRequest[] = []
  const server = createServer(async (incoming, response) => {
    const request = { path: incoming.url!, headers: incoming.headers, body: String(await buffer(incoming)) }
    requests.push(request)
    const served = answer(request, response)
    if (!served) return
    const { status = 200, headers, body = '' } = served
    const isRaw = typeof body === 'string' || body instanceof Uint8Array
    response.writeHead(status, headers).end(isRaw ? body : JSON.stringify(body))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close().closeAllConnections())
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests }
}
