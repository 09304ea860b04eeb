import { isLoopback } from '@larkspan/core/plugins/mqttAddress.ts'
import { resolveAndValidate } from '@larkspan/system/net/resolveAndValidate.ts'
import { appLanguage, say } from '../../base/say.ts'

/** A remote server is on this machine or on a public address. Throws a message for the user for any other. */
export async function checkRemoteUrl({ protocol, hostname }: URL): Promise<void> {
  const refusal = (reason: string) => new Error(say('mcp.targetRefused', { reason }))
  if (!/^https?:$/.test(protocol)) throw refusal(say('mcp.notHttp'))
  if (isLoopback(hostname)) return
  const check = await resolveAndValidate(hostname, undefined, appLanguage())
  if (!check.ok) throw refusal(check.error)
}
