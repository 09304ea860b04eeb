import type { MCPServerConfig } from '@larkspan/core/types/mcp.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { say } from '../../base/say.ts'
import { openAuthFlow } from './authCallbackServer.ts'
import { createConnection } from './createConnection.ts'
import { OAuthAuthorizationError } from './OAuthProvider.ts'

const BROWSER_TIMEOUT_MS = 180_000

/** Sees to it that tokens are stored which the server takes, through the browser if need be. Throws why not. */
export async function signIn(
  config: MCPServerConfig,
  signal: AbortSignal,
  onBrowserOpened: () => void,
): Promise<void> {
  using flow = await openAuthFlow()
  const connection = await createConnection(config, flow)
  try {
    await connection.open(signal)
    return await connection.close()
  } catch (error) {
    if (!(error instanceof OAuthAuthorizationError)) throw error
  }

  onBrowserOpened()
  const limit = AbortSignal.timeout(BROWSER_TIMEOUT_MS)
  const stop = AbortSignal.any([signal, limit])
  try {
    const answer = await unlessAborted(flow.answer, stop)
    if (!answer.ok) throw new Error(answer.error)
    await unlessAborted(connection.finishAuth(answer.code), stop)
  } catch (error) {
    throw limit.aborted ? new Error(say('mcp.auth.timeout', { seconds: BROWSER_TIMEOUT_MS / 1000 })) : error
  }
}
