/** The tools that manage the user's MCP servers. Those that a plugin has brought are only ever listed and tested. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import { normalizeMCPServerConfig } from '@larkspan/core/plugins/normalizeMCPServerConfig.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { McpServerStatus } from '@larkspan/core/types/mcp.ts'
import {
  checkDangerous,
  isPackageRunnerCommand,
  isRiskyCommand,
} from '@larkspan/engine/commands/commandRisk.ts'
import { newId } from '@larkspan/system/newId.ts'
import { sendToPage } from '../../../base/events.ts'
import { appLanguage, say } from '../../../base/say.ts'
import { getExtra, setExtra } from '../../../base/settings/store.ts'
import type { AgentTool, SessionToolFacts } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { invalidArgsError, notBooleanError, requiredArg, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { type ToolArgs, textArg } from '../../../base/tools/toolContext.ts'
import { mcpManager } from '../../../toolchain/mcp/mcpManager.ts'
import { syncMcpServers } from '../../../toolchain/mcp/syncMcpServers.ts'
import { mayWantExtensions } from './mayWantExtensions.ts'

/**
 * Compared after lower-casing, so "HTTP" is accepted as "http".
 */
const TYPES = ['stdio', 'http', 'sse']

const serverName = schema.string('The name of the server, as mcp_list_servers shows it.')
/**
 * Only an explicit false hides the tools; a fact that is not known leaves them on offer.
 */
const hasServers = ({ hasMcpServers }: SessionToolFacts) => hasMcpServers !== false

export const mcpServerTools: AgentTool[] = [
  {
    name: 'mcp_list_servers',
    description:
      'List the configured MCP servers: name, type, target (URL or command), enabled, autoApprove, connection state and tool count. Read-only, safe. A server whose name contains " · " is managed by a plugin.',
    parameters: schema.object({}),
    run() {
      const servers = readMcpServers()
      if (servers.length === 0) return say('mcpTool.none')
      return say('mcpTool.list', { count: servers.length, list: servers.map(describeServer).join('\n') })
    },
  },
  {
    name: 'mcp_add_server',
    description:
      "Register an MCP server of the user's (stdio with a local command, or http or sse with a URL) and connect to it at once. A server protected by OAuth needs authorisation in Settings → MCP. Names that exist already, those managed by plugins included, are rejected.",
    parameters: schema.object(
      {
        name: schema.string('A unique name, e.g. "datasheets".'),
        type: schema.oneOf(TYPES, 'The transport (default stdio).'),
        command: schema.string('For stdio: the program to start.'),
        args: schema.array({ type: 'string' }, 'For stdio: its arguments.'),
        url: schema.string('For http and sse: the address, e.g. "https://example.com/mcp".'),
        autoApprove: schema.boolean("Run the server's read-only tools without asking (default false)."),
      },
      ['name'],
    ),
    // It downloads and starts a program, and the idea may have come from a web page.
    isOffered: mayWantExtensions,
    run: addServer,
  },
  {
    name: 'mcp_remove_server',
    description: "Remove an MCP server of the user's by name. Servers managed by a plugin are refused.",
    parameters: schema.object({ name: serverName }, ['name']),
    isOffered: hasServers,
    // The ownership check throws before anything is written, so a plugin's server or an unknown
    // name leaves the settings alone. The filter then goes by name, which `addServer` keeps
    // unique.
    run(args) {
      const name = requiredArg('mcp_remove_server', args, 'name', say('mcpTool.whichToRemove'))
      assertUsersOwn(name, 'mcpTool.cannotRemove')
      writeMcpServers(readMcpServers().filter((server) => server.name !== name))
      return say('mcpTool.removed', { name })
    },
  },
  {
    name: 'mcp_set_server_enabled',
    description:
      "Enable or disable an MCP server of the user's. A disabled one stays configured, is not connected, and its tools are not offered. Servers managed by a plugin are refused.",
    parameters: schema.object(
      { name: serverName, enabled: schema.boolean('True enables, false disables.') },
      ['name', 'enabled'],
    ),
    isOffered: hasServers,
    run(args) {
      const name = requiredArg('mcp_set_server_enabled', args, 'name', say('mcpTool.whichServer'))
      const { enabled } = args
      // Checked strictly, since the text "false" is truthy and would otherwise count as a yes.
      if (typeof enabled !== 'boolean') return notBooleanError('mcp_set_server_enabled', 'enabled')
      assertUsersOwn(name, 'mcpTool.cannotSwitch')
      // Only the `enabled` field of the named server changes; its other fields and the order of
      // the list are kept.
      writeMcpServers(
        readMcpServers().map((server) => (server.name === name ? { ...server, enabled } : server)),
      )
      if (!enabled) return say('mcpTool.disabled', { name })
      // With MCP switched off as a whole, the server is enabled in the settings, but the answer
      // has to tell the model about the main switch.
      return say(getExtra('mcpEnabled') ? 'mcpTool.enabled' : 'mcpTool.enabledButOff', { name })
    },
  },
  {
    name: 'mcp_test_server',
    description:
      'Probe the connection to a configured MCP server silently, and list its tools. The configuration is not changed.',
    parameters: schema.object({ name: serverName }, ['name']),
    isOffered: hasServers,
    async run(args) {
      const name = requiredArg('mcp_test_server', args, 'name', say('mcpTool.whichServer'))
      const server = findServer(name)
      if (!server) return toolError(say('mcpTool.notFoundToTest', { name }))
      // Works on the stored configuration and writes nothing back. Plugins' servers are allowed
      // here, so there is no ownership check.
      const tested = await mcpManager.testConnection(server)
      if (!tested.ok) {
        const failure = tested.needsAuth ? 'mcpTool.testNeedsAuth' : 'mcpTool.testFailed'
        return toolError(say(failure, { name, error: tested.error || say('mcpTool.unknownError') }))
      }
      const names = tested.tools.join(', ')
      const outcome = say('mcpTool.tested', { name, count: tested.tools.length })
      // Without tools `names` is empty, the right side stays an empty string, and the answer ends
      // after the count.
      return outcome + (names && say('mcpTool.toolNames', { names }))
    },
  },
]

/**
 * Runs through its checks from the cheapest to the strictest and writes only after the last. Bad
 * arguments are returned as a failed call, while a forbidden command line is thrown by
 * `assertMayStart`; neither leaves a trace in the settings.
 */
function addServer(args: ToolArgs): string | FailedCall {
  const invalid = (detail: string, hint?: string) => invalidArgsError('mcp_add_server', detail, hint)
  const name = requiredArg('mcp_add_server', args, 'name', say('mcpTool.whichName'))
  const type = textArg(args.type || 'stdio').toLowerCase()
  if (!TYPES.includes(type)) return invalid(say('mcpTool.badType'))
  // The list holds plugins' servers too, so taking the name of one is reported as a duplicate,
  // before the check for a plugin's mark.
  if (findServer(name)) return toolError(say('mcpTool.exists', { name }))
  // With that mark the server would pass for a plugin's, and could never be removed.
  if (isPluginMcp({ name })) return invalid(say('mcpTool.badName'))

  const [command, url] = [trimmedArg(args.command), trimmedArg(args.url)]
  // Stays undefined for http and sse. Spreading undefined adds nothing, so a command given along
  // with a URL never reaches the stored configuration.
  const start = type === 'stdio' ? { command, args: listOf(args.args).map(textArg) } : undefined
  if (start && !command) return invalid(say('mcpTool.noCommand'), say('mcpTool.whichCommand'))
  if (!start && !url) return invalid(say('mcpTool.noUrl', { type }), say('mcpTool.whichUrl'))
  // Command and arguments are judged as one line, because a danger may be spread over them: "npx"
  // with ["x;", "mkfs"] becomes "npx x; mkfs" and is refused for mkfs.
  if (start) assertMayStart([command, ...start.args].join(' '))

  // Anything that does not read as "true" leaves the server's tools subject to asking.
  const autoApprove = textArg(args.autoApprove) === 'true'
  try {
    // The new entry is normalised while the list is still being built. If that throws, as for the
    // URL "nowhere", `writeMcpServers` is never called and the message becomes the reason for the
    // refusal.
    writeMcpServers([
      ...readMcpServers(),
      normalizeMCPServerConfig({ id: newId('mcp'), name, type, url, autoApprove, ...start }, appLanguage()),
    ])
  } catch (error) {
    return invalid(errorText(error))
  }
  return say(getExtra('mcpEnabled') ? 'mcpTool.added' : 'mcpTool.addedButOff', { name, type })
}

/** A package runner is risky too, but it is how most servers are started. */
function assertMayStart(commandLine: string): void {
  // Comes first and knows no exception: a package runner is refused as well if its line contains
  // something dangerous.
  const danger = checkDangerous(commandLine)
  if (danger) throw new Error(say('mcpTool.dangerous', { danger }))
  // "node -e 1" is stopped here, whereas a risky line that counts as a package runner's may pass.
  if (isRiskyCommand(commandLine) && !isPackageRunnerCommand(commandLine))
    throw new Error(say('mcpTool.risky'))
}

/**
 * Throws instead of returning, so that a caller can write on the next line without testing a
 * result.
 */
function assertUsersOwn(name: string, refusal: 'mcpTool.cannotRemove' | 'mcpTool.cannotSwitch'): void {
  const server = findServer(name)
  if (!server) throw new Error(say('mcpTool.notFound', { name }))
  if (isPluginMcp(server)) throw new Error(say(refusal, { name }))
}

function describeServer(server: Fields): string {
  const [name, type] = [firstText(server.name), firstText(server.type) || 'stdio']
  // For "node" with ["server.cjs"] this gives "node server.cjs". A missing command joins as
  // nothing, and the trim removes the space that it leaves.
  const target =
    type === 'stdio' ? [server.command, ...listOf(server.args)].join(' ').trim() : firstText(server.url)
  // A server without an `enabled` field counts as enabled. An `autoApprove` that is not set is
  // filtered out below, so the line may read "enabled=true · autoApprove · " and then the state.
  // The status is looked up by the server's name.
  const facts = [
    `enabled=${server.enabled !== false}`,
    server.autoApprove && 'autoApprove',
    mcpStateText(mcpManager.getStatus()[name]),
  ]
  const line = say('mcpTool.server', { name, type, target: target || say('mcpTool.noTarget') })
  const mark = isPluginMcp(server) ? ` ${say('mcpTool.ofPlugin')}` : ''
  return `${line}${mark}\n  ${facts.filter(Boolean).join(' · ')}`
}

/**
 * A server that the manager has no status for gets a text of its own, and a state without a case
 * here is shown as it is.
 */
function mcpStateText(status: McpServerStatus | undefined): string {
  switch (status?.state) {
    case 'connected':
      return say('mcpTool.state.connected', { count: status.toolCount ?? 0 })
    case 'failed':
      return status.error
        ? say('mcpTool.state.failedFor', { error: status.error })
        : say('mcpTool.state.failed')
    // The state itself completes the key of the text, so renaming a state means renaming its text
    // too.
    case 'needs-auth':
    case 'connecting':
      return say(`mcpTool.state.${status.state}`)
    default:
      return status?.state ?? say('mcpTool.state.none')
  }
}

/**
 * All changes to the list go through here. Saving comes first, since neither the synchronisation
 * nor the page is handed the new list; the page only learns which key has changed. The connecting
 * is not awaited, so an answer may be given before a server is up.
 */
function writeMcpServers(servers: unknown[]): void {
  setExtra('mcpServers', servers)
  void syncMcpServers()
  sendToPage('config:changed', { key: 'mcpServers' })
}

/**
 * Stored entries are not trusted to have a shape: each becomes a plain record of fields, and
 * readers convert what they need.
 */
const readMcpServers = () => getExtra('mcpServers').map(fieldsOf)
const findServer = (name: string) => readMcpServers().find((server) => server.name === name)
/**
 * Either mark is enough. `addServer` asks with a name alone, as the id that it creates begins with
 * "mcp".
 */
const isPluginMcp = ({ id, name }: Fields) =>
  firstText(id).startsWith('plugin_') || firstText(name).includes(' · ')
