/** A configured MCP server: an entry of the setting `mcpServers`, added by the user or by an active plugin. */
import { isRecord } from '../utils/isRecord.ts'

export interface MCPServerConfig {
  /** Begins with `plugin_<plugin id>_` when a plugin contributed the server. */
  id: string
  /** Unique in the list: statuses and tool names go by it. */
  name: string
  /** "stdio" when absent. */
  type?: 'stdio' | 'http' | 'sse'
  command?: string
  args: string[]
  url?: string
  enabled: boolean
  autoApprove: boolean
  env?: Record<string, string>
}

/** The members of a server's `env` that are texts; nothing when it is not a record. */
export function normalizeServerEnv(env: unknown): MCPServerConfig['env'] {
  if (!isRecord(env)) return undefined
  return Object.fromEntries(
    Object.entries(env).filter((member): member is [string, string] => typeof member[1] === 'string'),
  )
}
