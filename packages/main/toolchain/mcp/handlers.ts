/** The page's requests about MCP servers. The list itself is a setting. */

import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { gateMcpServers } from '../plugins/gateMcpServers.ts'
import { mcpManager } from './mcpManager.ts'

export const mcpHandlers = {
  'mcp:getStatus': mcpManager.getStatus,
  'mcp:testConnection': ({ config }) => {
    // A command that may not be stored must not run as a test either.
    const error = gateMcpServers([config])
    return error ? { ok: false, error } : mcpManager.testConnection(config)
  },
  'mcp:authorize': ({ serverName }) => mcpManager.authorize(serverName),
  'mcp:clearAuth': ({ serverName }) => mcpManager.clearAuth(serverName),
} satisfies SomeHandlers
