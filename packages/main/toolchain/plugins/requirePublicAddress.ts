/** Keeps what a plugin's manifest names as a download from asking this machine or its network. */
import { lookup } from 'node:dns/promises'
import { normalizeHost } from '@larkspan/core/plugins/mqttAddress.ts'
import { isSafeIp } from '@larkspan/system/net/resolveAndValidate.ts'
import { say } from '../../base/say.ts'

/** A name that cannot be resolved passes: a proxy may know it, and else there is no connection anyway. */
export async function requirePublicAddress(url: string): Promise<void> {
  const { protocol, hostname } = new URL(url)
  const addresses =
    protocol === 'https:' ? await lookup(normalizeHost(hostname), { all: true }).catch(() => []) : []
  if (protocol !== 'https:' || addresses.some(({ address }) => !isSafeIp(address)))
    throw new Error(say('plugins.download.notPublic', { url }))
}
