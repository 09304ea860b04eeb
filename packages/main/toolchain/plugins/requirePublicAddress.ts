/** Keeps what a plugin's manifest names as a download from asking this machine or its network. */
import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { normalizeHost } from '@larkspan/core/plugins/mqttAddress.ts'
import { isSafeIp } from '@larkspan/system/net/resolveAndValidate.ts'
import { requestsGoDirectly } from '../../base/requestsGoDirectly.ts'
import { say } from '../../base/say.ts'

/** What a resolver says of a name that it blocks, instead of its address. */
const BLOCKED = ['0.0.0.0', '127.0.0.1', '::', '::1']

/** A name that cannot be resolved here, or is blocked, passes where a proxy may know it; else there is no connection anyway. */
export async function requirePublicAddress(url: string): Promise<void> {
  const { protocol, hostname } = new URL(url)
  const host = normalizeHost(hostname)
  const isSoughtByProxy = !requestsGoDirectly() && isIP(host) === 0 && host.includes('.')
  const addresses = protocol === 'https:' ? await lookup(host, { all: true }).catch(() => []) : []
  const isOurs = ({ address }: { address: string }) =>
    !isSafeIp(address) && !(isSoughtByProxy && BLOCKED.includes(address))
  if (protocol !== 'https:' || addresses.some(isOurs))
    throw new Error(say('plugins.download.notPublic', { url }))
}
