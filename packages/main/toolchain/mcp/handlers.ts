/** The page's requests about MCP servers. The list itself is a setting. */
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { mcpManager } from './mcpManager.ts'

export const mcpHandlers = {
  'mcp:getStatus': mcpManager.getStatus,
  'mcp:testConnection': ({ config }) => mcpManager.testConnection(config),
  'mcp:authorize': ({ serverName }) => mcpManager.authorize(serverName),
  'mcp:clearAuth': ({ serverName }) => mcpManager.clearAuth(serverName),
} satisfies SomeHandlers
