/** One request to a hosting service, and what its answer means. */
import type { HostingFailureKind } from '@larkspan/core/git/remote.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { say } from '../../base/say.ts'
import type { HostingRequest } from './providers.ts'

/** Room for a page of issues on a slow line. A host that is not there is given up sooner. */
const TIMEOUT_MS = 60_000
const MAX_REDIRECTS = 3

const FAILURE_KINDS: Record<number, Exclude<HostingFailureKind, 'network' | 'error'>> = {
  400: 'validation',
  401: 'auth',
  403: 'auth',
  404: 'notfound',
  422: 'validation',
  429: 'ratelimit',
}

type ServiceAnswer = { ok: true; json: unknown } | { ok: false; kind: HostingFailureKind; error: string }

/** Never rejects. A gateway's error page may repeat the request, so the token is taken out of every failure. */
export async function callService(request: HostingRequest, token: string): Promise<ServiceAnswer> {
  const hidden = (text: string) => text.replaceAll(token, '***').replaceAll(encodeURIComponent(token), '***')
  try {
    const response = await send(request)
    const text = await response.text()
    if (!response.ok) return classifyHttpFailure(response.status, hidden(text))
    const json = parseJson(text)
    return json === undefined
      ? { ok: false, kind: 'error', error: say('git.pr.notJson') }
      : { ok: true, json }
  } catch (error) {
    const timedOut = error instanceof Error && error.name === 'TimeoutError'
    const cause = error instanceof Error && error.cause ? `: ${errorText(error.cause)}` : ''
    return {
      ok: false,
      kind: 'network',
      error: timedOut ? say('git.pr.timeout') : hidden(errorText(error) + cause),
    }
  }
}

/** A renamed repository answers with a redirect. One to another host is not followed: the token would go along. */
async function send({ url, headers, body }: HostingRequest): Promise<Response> {
  const init: RequestInit = {
    method: body ? 'POST' : 'GET',
    headers: { Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }), ...headers },
    body: body && JSON.stringify(body),
    redirect: 'manual',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  }
  let address = new URL(url)
  for (let hops = 0; ; hops++) {
    const response = await fetch(address, init)
    const location = response.status >= 300 && response.headers.get('location')
    const next = location && URL.parse(location, address)
    if (!next || next.origin !== address.origin || hops === MAX_REDIRECTS) return response
    await response.body?.cancel()
    address = next
  }
}

function classifyHttpFailure(status: number, text: string): ServiceAnswer {
  const kind = FAILURE_KINDS[status]
  const fallback = kind ? say(`git.pr.${kind}`) : `HTTP ${status}`
  return { ok: false, kind: kind ?? 'error', error: extractMessage(text) || fallback }
}

/** The service's own words. GitLab gives its `message` as a list. */
function extractMessage(text: string): string {
  const json = parseJson(text)
  if (json === undefined) return cutWithEllipsis(text.trim(), 200)
  if (!isRecord(json)) return ''
  const messages = [json.message ?? json.error, json.errors]
    .flat()
    .map((each) => (isRecord(each) ? each.message : each))
    .filter((each) => typeof each === 'string' && each !== '')
  return cutWithEllipsis([...new Set(messages)].join(say('common.clauseSeparator')), 300)
}
