/** A configured MCP server: an entry of the setting `mcpServers`, added by the user or by an active plugin. */

export const TOOL_RULE_ACTIONS = ['allow', 'ask', 'deny'] as const

export interface MCPToolRule {
  /** A tool's name, `*` for all, or a beginning followed by `*`. */
  tool: string
  action: (typeof TOOL_RULE_ACTIONS)[number]
}

/** Stored entries may lack fields; `normalizeMCPServerConfig` completes them each time they are read. */
export interface MCPServerConfig {
  /** Begins with `plugin_<plugin id>_` when a plugin contributed the server. */
  id: string
  /** Unique in the list: statuses and tool names go by it. */
  name: string
  type: 'stdio' | 'http' | 'sse'
  command?: string
  args: string[]
  /** Only for "http" and "sse". */
  url?: string
  enabled: boolean
  autoApprove: boolean
  toolRules?: MCPToolRule[]
  env?: Record<string, string>
}

export interface McpServerStatus {
  serverName: string
  state: 'disabled' | 'connecting' | 'connected' | 'failed' | 'needs-auth'
  error?: string
  toolCount?: number
  /** A sign-in waits for the browser. */
  awaitingAuth?: boolean
  /** The user has asked to sign in to it. */
  usesSignIn?: boolean
}

/** By the server's name. */
export type McpStatuses = Record<string, McpServerStatus>

export type McpTestResult = { ok: true; tools: string[] } | { ok: false; error: string; needsAuth?: boolean }
