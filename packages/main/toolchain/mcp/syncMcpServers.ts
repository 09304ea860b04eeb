import { getExtra } from '../../base/settings/store.ts'
import { mcpManager } from './mcpManager.ts'

/** Connects or disconnects the servers as the settings say. It costs nothing when they are as they should be. */
export function syncMcpServers(): Promise<void> {
  return getExtra('mcpEnabled') ? mcpManager.connectAll(getExtra('mcpServers')) : mcpManager.disconnectAll()
}
