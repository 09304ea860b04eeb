/** The configured MCP servers, by name. Nothing here rejects: a server that fails says so in its status. */
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import { normalizeMCPServerConfig } from '@larkspan/core/plugins/normalizeMCPServerConfig.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import type {
  MCPServerConfig,
  McpServerStatus,
  McpStatuses,
  McpTestResult,
} from '@larkspan/core/types/mcp.ts'
import { sendToPage } from '../../base/events.ts'
import { appLanguage, say } from '../../base/say.ts'
import { withPasswords } from '../plugins/contributions.ts'
import { closeAuthCallbackServer } from './authCallbackServer.ts'
import { createConnection } from './createConnection.ts'
import { McpServer } from './McpServer.ts'
import { OAuthAuthorizationError } from './OAuthProvider.ts'

const servers = new Map<string, McpServer>()
/** The entries of the latest list that could not be read. */
let badEntries: McpServerStatus[] = []
/** At the program's end: it ends the tests under way, and nothing is connected afterwards. */
const shutdown = new AbortController()

export const mcpManager = {
  listServers: (): McpServer[] => [...servers.values()],

  getStatus(): McpStatuses {
    const statuses = [...badEntries, ...servers.values().map(({ status }) => status)]
    return Object.fromEntries(statuses.map((status) => [status.serverName, status]))
  },

  /** Connects what is new or changed, drops what is gone, and retries what has failed. */
  async connectAll(entries: readonly unknown[]): Promise<void> {
    if (shutdown.signal.aborted) return
    const configs = readEntries(entries)
    const gone = [...servers].filter(([name]) => !configs.has(name))
    for (const [name] of gone) servers.delete(name)
    const applied = [...configs].map(([name, config]) => {
      const server = servers.get(name) ?? new McpServer(config, announce)
      servers.set(name, server)
      return server.apply(config)
    })
    if (badEntries.length > 0) announce()
    await Promise.all([...gone.map(([, server]) => server.disconnect()), ...applied])
  },

  async disconnectAll(): Promise<void> {
    await Promise.all(servers.values().map((server) => server.disconnect()))
    closeAuthCallbackServer()
  },

  stop(): Promise<void> {
    shutdown.abort()
    return mcpManager.disconnectAll()
  },

  /** Connects once and lets go again; no status changes. */
  async testConnection(entry: unknown): Promise<McpTestResult> {
    try {
      const connection = await createConnection(readEntry(entry))
      await connection.open(shutdown.signal)
      await connection.close()
      return { ok: true, tools: connection.tools.map(({ name }) => name) }
    } catch (error) {
      return { ok: false, error: errorText(error), needsAuth: error instanceof OAuthAuthorizationError }
    }
  },

  authorize: (name: string): Promise<Result> => withServer(name, (server) => server.authorize()),

  clearAuth: (name: string): Promise<Result> =>
    withServer(name, (server) => server.clearAuth().then(() => ({ ok: true }))),
}

async function withServer(name: string, work: (server: McpServer) => Promise<Result>): Promise<Result> {
  const server = servers.get(name)
  return server ? work(server) : { ok: false, error: say('mcp.notConfigured') }
}

/** Of two entries with one name the later wins. */
function readEntries(entries: readonly unknown[]): Map<string, MCPServerConfig> {
  const configs = new Map<string, MCPServerConfig>()
  badEntries = []
  for (const entry of entries) {
    try {
      const config = readEntry(entry)
      configs.set(config.name, config)
    } catch (error) {
      const serverName = firstText(fieldsOf(entry).name, say('mcp.badEntry'))
      badEntries.push({ serverName, state: 'failed', error: errorText(error) })
    }
  }
  return configs
}

const readEntry = (entry: unknown) => withPasswords(normalizeMCPServerConfig(entry, appLanguage()))

function announce(): void {
  sendToPage('mcp:status', { statuses: mcpManager.getStatus() })
}
