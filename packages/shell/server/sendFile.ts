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
  if (body) sendContent(response, name, body, headers)
  else response.writeHead(404).end('not found')
}

/** Answers with this content of the named file. */
export function sendContent(
  response: ServerResponse,
  name: string,
  body: Buffer,
  headers: OutgoingHttpHeaders = {},
): void {
  response.writeHead(200, {
    'Content-Type': contentType(name),
    'Content-Length': body.length,
    'Cache-Control': 'no-cache',
    'X-Content-Type-Options': 'nosniff',
    ...headers,
  })
  response.end(body)
}
