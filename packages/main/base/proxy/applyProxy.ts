/**
 * Makes all that leaves the machine follow the setting `proxy`: this process's own requests, and through the
 * environment every program that it starts from then on. Others need only use the global `fetch`.
 */
import type { ProxyStatus } from '@larkspan/core/channels/settings.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { Settings } from '@larkspan/core/settings/settings.ts'
import { findSystemProxy } from '@larkspan/shell/systemProxy.ts'
import { accountBase } from '../accountBase.ts'
import { say } from '../say.ts'
import { getExtra } from '../settings/store.ts'
import { type Route, routeRequests, showAddress } from './routeRequests.ts'

const LOOPBACK = ['localhost', '127.0.0.1', '::1']

/** Later the variables hold what was put there from here. */
const startEnv = { ...process.env }

let applied: Route = { noProxy: '' }
let systemProbe = ''
let running: Promise<void> | undefined

/** Calls share a run, which goes on until it has applied the setting as it is by then. Never rejects. */
export function applyProxy(): Promise<void> {
  running ??= followSetting()
    .catch((error) => console.warn('[proxy] 应用代理失败:', errorText(error)))
    .finally(() => {
      running = undefined
    })
  return running
}

/** The proxy in force for HTTPS, with its user name and password if it has them. */
export const proxyAddress = (): string | undefined => applied.https

/** Asks the system anew, and follows what has changed there if the user wants that. */
export async function getProxyStatus(): Promise<ProxyStatus> {
  const config = getExtra('proxy')
  await (config.mode === 'system' ? applyProxy() : probeSystemProxy())
  return {
    config: {
      ...config,
      httpProxy: showAddress(config.httpProxy),
      httpsProxy: showAddress(config.httpsProxy),
    },
    effectiveHttp: applied.http && showAddress(applied.http),
    effectiveHttps: applied.https && showAddress(applied.https),
    effectiveNoProxy: applied.noProxy,
    systemProbe,
    fetchPatched: Boolean(applied.https),
  }
}

async function followSetting(): Promise<void> {
  const config = getExtra('proxy')
  const route = await resolveRoute(config)
  if (JSON.stringify(config) !== JSON.stringify(getExtra('proxy'))) return followSetting()
  if (JSON.stringify(route) === JSON.stringify(applied)) return
  routeRequests(route)
  setProxyEnv(route)
  applied = route
  const way = route.https ? `${showAddress(route.https)}，绕过 ${route.noProxy}` : '直连'
  console.log(`[proxy] 已应用：${config.mode}（${way}）`)
}

async function resolveRoute({ mode, httpProxy, httpsProxy, noProxy }: Settings['proxy']): Promise<Route> {
  if (mode === 'off') return { noProxy: composeNoProxy(noProxy) }
  if (mode === 'manual') {
    const http = httpProxy.trim() || undefined
    return { http, https: httpsProxy.trim() || http, noProxy: composeNoProxy(noProxy) }
  }
  const address = await probeSystemProxy()
  return {
    http: address,
    https: address,
    noProxy: composeNoProxy(`${noProxy},${startEnv.no_proxy ?? startEnv.NO_PROXY ?? ''}`),
  }
}

async function probeSystemProxy(): Promise<string | undefined> {
  try {
    const address = await findSystemProxy(startEnv)
    systemProbe = address ? `PROXY ${new URL(address).host}` : 'DIRECT'
    return address
  } catch (error) {
    systemProbe = say('proxy.probeFailed', { error: errorText(error) })
    return undefined
  }
}

function composeNoProxy(extra: string): string {
  const hosts = [
    ...LOOPBACK,
    URL.parse(accountBase())?.hostname,
    ...extra.split(/[,，]/).map((host) => host.trim()),
  ]
  return [...new Set(hosts)].filter(Boolean).join(',')
}

function setProxyEnv({ http, https, noProxy }: Route): void {
  for (const [name, value] of Object.entries({ http_proxy: http, https_proxy: https, no_proxy: noProxy })) {
    for (const spelling of [name, name.toUpperCase()]) {
      if (value) process.env[spelling] = value
      else delete process.env[spelling]
    }
  }
}
