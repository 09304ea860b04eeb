/** What runs for a plugin beside its managed backends, and follows it as it comes, goes or changes. */
import { forgetPluginBackends } from '../backends/backendManager.ts'
import { mcpManager } from '../mcp/mcpManager.ts'
import { syncMcpServers } from '../mcp/syncMcpServers.ts'
import { mqttManager } from '../mqtt/mqttManager.ts'
import { mcpServerId } from '../plugins/contributions.ts'
import { stdioBridge } from '../stdioBackends/stdioBridge.ts'

/** Ends every program of a plugin whose files are about to go: on Windows one that runs would lock them. */
export async function endPluginPrograms(pluginId: string): Promise<void> {
  const servers = mcpManager
    .listServers()
    .filter(({ config }) => config.id.startsWith(mcpServerId(pluginId, '')))
  await Promise.all([
    forgetPluginBackends(pluginId),
    stdioBridge.stopPlugin(pluginId),
    ...servers.map((server) => server.disconnect()),
  ])
}

/** Brings the MCP servers and the brokers in line with the active plugins, without waiting for a connection. */
export function syncPluginConnections(): void {
  void syncMcpServers()
  mqttManager.syncConnections()
}
