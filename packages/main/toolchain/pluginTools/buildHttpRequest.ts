/** The request that an `http` binding stands for. Its placeholders are filled from the call's arguments alone. */
import type { HttpBlock } from '@larkspan/core/types/plugin.ts'
import { type ToolArgs, textArg } from '../../base/tools/toolContext.ts'
import { expandPlaceholders } from '../plugins/expandPlaceholders.ts'

const CREDENTIAL_HEADERS = ['authorization', 'cookie', 'proxy-authorization']

export interface HttpRequest {
  url: string
  method: string
  headers: Headers
  body?: string
}

export function buildHttpRequest(block: HttpBlock, args: ToolArgs): HttpRequest {
  const given = new Map(Object.entries(args).filter(([, value]) => value !== undefined && value !== null))
  const fill = (template: string, encode: (text: string) => string) =>
    expandPlaceholders(template, (name) => (given.has(name) ? encode(textArg(given.get(name))) : undefined))

  const address = fill(block.url, encodeURIComponent)
  const query = Object.entries(block.query ?? {})
    .map(([key, value]) => `${encodeURIComponent(key)}=${fill(value, encodeURIComponent)}`)
    .filter((pair) => !pair.includes('{'))
    .join('&')
  const url = query ? `${address}${address.includes('?') ? '&' : '?'}${query}` : address

  const headers = new Headers()
  for (const [name, template] of Object.entries(block.headers ?? {})) {
    const value = fill(template, String)
    if (!/[\r\n]/.test(value)) headers.set(name, value)
  }
  const request = { url, method: block.method?.toUpperCase() || 'GET', headers }
  if (!block.jsonBody) return request

  if (!headers.has('content-type')) headers.set('content-type', 'application/json')
  const fields = Object.entries(block.bodyMap ?? {}).map(([argument, field]) => [field, given.get(argument)])
  return { ...request, body: JSON.stringify(Object.fromEntries(fields)) }
}

/** What a browser would send next. Credentials stay with the origin that they were meant for. */
export function redirectedTo(target: URL, status: number, request: HttpRequest): HttpRequest {
  const headers = new Headers(request.headers)
  if (target.origin !== new URL(request.url).origin)
    for (const name of CREDENTIAL_HEADERS) headers.delete(name)
  const next = { url: target.href, method: 'GET', headers }
  return [301, 302, 303].includes(status) ? next : { ...next, method: request.method, body: request.body }
}
