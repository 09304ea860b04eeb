import { readFile } from 'node:fs/promises'
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http'
import { join, sep } from 'node:path'
import { contentType } from './contentType.ts'

/** The decoded path of a request's address; throws on a malformed escape. */
export const pathOf = (request: IncomingMessage): string =>
  decodeURIComponent((request.url ?? '/').split('?')[0]!)

/** Answers with a file of one of the program's own folders, or with 404. */
export async function sendFile(
  response: ServerResponse,
  folder: string,
  name: string,
  headers: OutgoingHttpHeaders = {},
): Promise<void> {
  const path = join(folder, name)
  const body = path.startsWith(join(folder, sep)) && (await readFile(path).catch(() => undefined))
  if (!body) return void response.writeHead(404).end('not found')
  response.writeHead(200, {
    'Content-Type': contentType(path),
    'Content-Length': body.length,
    'Cache-Control': 'no-cache',
    'X-Content-Type-Options': 'nosniff',
    ...headers,
  })
  response.end(body)
}
