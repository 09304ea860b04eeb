/** Runs a plugin's `http` binding. It reaches public addresses only, also through redirects. */

import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { isHttpUrl } from '@larkspan/core/plugins/validateManifest.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import { cutText, cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import type { HttpBlock } from '@larkspan/core/types/plugin.ts'
import { makePinnedDispatcher } from '@larkspan/system/net/makePinnedDispatcher.ts'
import { type DnsLookup, resolveAndValidate } from '@larkspan/system/net/resolveAndValidate.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { requestsGoDirectly } from '../../base/requestsGoDirectly.ts'
import { appLanguage, say } from '../../base/say.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { buildHttpRequest, type HttpRequest, redirectedTo } from './buildHttpRequest.ts'
import { pickFrom, saveWhole } from './describeCliRun.ts'

/**
 * Also used when the block gives 0.
 */
const DEFAULT_TIMEOUT_MS = 15_000
/**
 * Five redirects are followed, so up to six requests are sent; a redirect in answer to the sixth
 * is refused.
 */
const MAX_REDIRECTS = 5
const MAX_TEXT_CHARS = 20_000
const MAX_ERROR_CHARS = 500

/**
 * What a test can replace. The default has no `dnsLookup`, and `resolveAndValidate` is then given
 * undefined for it.
 */
export interface HttpStack {
  fetch: (url: string, init: RequestInit) => Promise<Response>
  dnsLookup?: DnsLookup
}

/** Every failure is an answer. */
export async function callHttp(
  pluginId: string,
  block: HttpBlock,
  args: ToolArgs,
  signal: AbortSignal,
  stack: HttpStack = { fetch },
): Promise<string> {
  // Looks at the address as the manifest writes it, before arguments are filled in; `validateHost`
  // checks the finished one.
  if (!isHttpUrl(block.url)) return `Error: ${say('http.scheme')}`
  const timeoutMs = block.timeoutMs || DEFAULT_TIMEOUT_MS
  // One limit for everything: the lookup, each redirect and the reading of the body share it, so
  // redirects do not start the time anew.
  const limit = AbortSignal.timeout(timeoutMs)
  try {
    const sent = await send(buildHttpRequest(block, args), stack, AbortSignal.any([signal, limit]))
    if (!sent.ok) return `Error: ${sent.error}`
    const body = await sent.response.text()
    const { status, ok } = sent.response
    if (!ok && /^\s*<(!doctype|html)/i.test(body)) return `Error: HTTP ${status}: ${say('http.webPage')}`
    if (!ok) return `Error: HTTP ${status}: ${cutWithEllipsis(body, MAX_ERROR_CHARS)}`
    return describeBody(body, block, pluginId)
  } catch (error) {
    // The caller's cancellation is asked about before the time limit, so it is told as such even
    // if both have struck, and without the `Error:` mark.
    if (signal.aborted) return say('http.cancelled')
    if (limit.aborted) return `Error: ${say('http.timedOut', { timeoutMs })}`
    // `fetch` itself says no more than that it failed.
    return `Error: ${say('http.failed', { error: errorText((error instanceof Error && error.cause) || error) })}`
  }
}

async function send(
  request: HttpRequest,
  stack: HttpStack,
  signal: AbortSignal,
  redirects = 0,
): Promise<Result<{ response: Response }>> {
  const { url, ...init } = request
  // Since `send` calls itself for each redirect, every target passes this check before it is
  // requested.
  const host = await unlessAborted(validateHost(url, stack), signal)
  if (!host.ok) return refuse(redirects > 0 ? say('http.redirectRefused', { error: host.error }) : host.error)
  // Made anew for each hop from the addresses just checked; those of an earlier host would not fit
  // the next one.
  const dispatcher = await makePinnedDispatcher(requestsGoDirectly(), host.addrs)
  // `manual` matters: left to itself, `fetch` would follow a redirect without `validateHost`
  // seeing the target.
  const response = await stack.fetch(url, { ...init, redirect: 'manual', signal, dispatcher })
  const { status } = response
  if (status < 300 || status > 399) return { ok: true, response }

  // The body of a redirect is not read, so it is cancelled to free its connection.
  await response.body?.cancel()
  if (redirects === MAX_REDIRECTS) return refuse(say('http.redirects', { max: MAX_REDIRECTS }))
  const location = response.headers.get('location')
  if (!location) return refuse(say('http.noLocation', { status }))
  const target = URL.parse(location, url)
  if (!target) return refuse(say('http.badLocation'))
  // The status goes along because it decides what the next request looks like: after a 303, a POST
  // goes on as a GET without a body.
  return send(redirectedTo(target, status, request), stack, signal, redirects + 1)
}

async function validateHost(address: string, { dnsLookup }: HttpStack): Promise<Result<{ addrs: string[] }>> {
  const url = URL.parse(address)
  if (!url) return refuse(say('http.badUrl'))
  if (!isHttpUrl(url.href)) return refuse(say('http.badScheme'))
  if (url.username || url.password) return refuse(say('http.credentials'))
  return resolveAndValidate(url.hostname, dnsLookup, appLanguage())
}

function describeBody(body: string, { parse }: HttpBlock, pluginId: string): string {
  const mode = typeof parse === 'string' ? { type: parse, pick: undefined } : parse
  // An empty body is read as `{}`. Where parsing yields undefined, the next line falls back to the
  // body as it came.
  const document = mode?.type === 'json' ? parseJson(body || '{}') : undefined
  const text = document === undefined ? body || say('output.none') : pickFrom(document, mode?.pick)
  if (text.length <= MAX_TEXT_CHARS) return text
  // The length is judged on the picked text, but the file gets the whole body, so what `pick` left
  // out can be found there too.
  return `${cutText(text, MAX_TEXT_CHARS)}\n... (${say('output.cutBody', { where: saveWhole(`http_${pluginId}`, body) })})`
}

const refuse = (error: string) => ({ ok: false as const, error })
