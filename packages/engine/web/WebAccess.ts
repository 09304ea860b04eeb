/** What searching and fetching need of their host. */
import type { DnsLookup } from '@larkspan/system/net/resolveAndValidate.ts'

export const BROWSER_UA =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Safari/537.36'

const FETCH_TIMEOUT_MS = 30_000

export interface WebAccess {
  /** The user's Stop. */
  signal: AbortSignal
  /** False while a proxy is in force, which resolves names itself. */
  canPinLookup(): boolean
  fetchImpl?: typeof fetch
  dnsLookup?: DnsLookup
  fetchTimeoutMs?: number
}

/** One call of a web tool: all its requests share one signal, which ends them on Stop and at the time limit. */
export interface WebCall {
  signal: AbortSignal
  timeoutSeconds: number
  request(url: string, init: RequestInit): Promise<Response>
}

export function beginWebCall({
  signal: stop,
  fetchImpl,
  fetchTimeoutMs = FETCH_TIMEOUT_MS,
}: WebAccess): WebCall {
  const signal = AbortSignal.any([stop, AbortSignal.timeout(fetchTimeoutMs)])
  return {
    signal,
    timeoutSeconds: Math.round(fetchTimeoutMs / 1000),
    request: (url, init) => (fetchImpl ?? fetch)(url, { ...init, signal }),
  }
}
