/** How the MCP servers' connections stand, by the servers' names. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import type { McpStatuses } from '@larkspan/core/types/mcp.ts'
import { bridge, onConnect } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

export const mcpStatusStore = makeStore<{ statuses: McpStatuses }>(() => ({ statuses: {} }))

/** Keeps the store current until the returned function is called. */
export function startMcpStatusFeed(): () => void {
  const take = (statuses: McpStatuses) => mcpStatusStore.setState({ statuses })
  const load = () => void bridge.mcp.getStatus().then(take, ignoreFailure)
  load()
  return joinStops(bridge.mcp.onStatus(take), onConnect(load))
}
