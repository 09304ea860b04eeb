/** The way of this process's own requests: those of `fetch`, and those of Node's `http` and `https`. */
import { say } from '../say.ts'
import { redactUrlCreds } from '../settings/stripSecrets.ts'

export interface Route {
  http?: string
  https?: string
  /** The hosts that are reached directly, parted by commas. */
  noProxy: string
}

let goDirectly: (() => void) | undefined

/** A proxy's address as it may be shown and logged. */
export const showAddress = (address: string): string => String(redactUrlCreds(address))

export function routeRequests({ http, https, noProxy }: Route): void {
  goDirectly?.()
  goDirectly = undefined
  if (!http && !https) return

  const plainFetch = globalThis.fetch
  // Node knows the IPv6 loopback address only in brackets.
  const restore = process
    .getBuiltinModule('node:http')
    .setGlobalProxyFromEnv({ http_proxy: http, https_proxy: https, no_proxy: `${noProxy},[::1]` })
  globalThis.fetch = (...request) =>
    plainFetch(...request).catch((error) => Promise.reject(blameProxy(error, [https, http])))
  goDirectly = () => {
    restore()
    globalThis.fetch = plainFetch
  }
}

/** A bare "fetch failed" would send the user looking at the service, when it is the proxy that does not let us through. */
function blameProxy(error: unknown, addresses: (string | undefined)[]): unknown {
  if (!(error instanceof TypeError)) return error
  let cause: Error & { port?: number; hostname?: string } = error
  while (cause.cause instanceof Error) cause = cause.cause
  if (cause instanceof AggregateError) cause = cause.errors[0] ?? cause
  const proxy = addresses
    .map((address) => URL.parse(address ?? ''))
    .find(
      (url) =>
        url &&
        (/^Proxy /.test(cause.message) || url.hostname === cause.hostname || url.port === String(cause.port)),
    )
  if (proxy) error.message += `: ${say('proxy.refused', { proxy: proxy.host, error: cause.message })}`
  return error
}
