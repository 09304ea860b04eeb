/** The tools that manage the user's MCP servers. Those that a plugin has brought are only ever listed and tested. */
import { randomInt } from 'node:crypto'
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
import { sendToPage } from '../../../base/events.ts'
import { getExtra, setExtra } from '../../../base/settings/store.ts'
import type { AgentTool, SessionToolFacts } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { invalidArgsError, requiredArg, trimmedArg } from '../../../base/tools/toolArgs.ts'
import { type ToolArgs, textArg } from '../../../base/tools/toolContext.ts'
import { mcpManager } from '../../../toolchain/mcp/mcpManager.ts'
import { syncMcpServers } from '../../../toolchain/mcp/syncMcpServers.ts'
import { mayWantExtensions } from './mayWantExtensions.ts'

const TYPES = ['stdio', 'http', 'sse']
const LIST_FIRST = '先用 mcp_list_servers 查看服务器名。'
const SWITCHED_OFF = '但 MCP 总开关当前关闭，未连接——需先在设置中开启「启用 MCP 服务器」后才会连接'

const serverName = schema.string('The name of the server, as mcp_list_servers shows it.')
const hasServers = ({ hasMcpServers }: SessionToolFacts) => hasMcpServers !== false

export const mcpServerTools: AgentTool[] = [
  {
    name: 'mcp_list_servers',
    description:
      'List the configured MCP servers: name, type, target (URL or command), enabled, autoApprove, connection state and tool count. Read-only, safe. A server whose name contains " · " is managed by a plugin.',
    parameters: schema.object({}),
    run() {
      const servers = readMcpServers()
      if (servers.length === 0) return '当前没有配置任何 MCP 服务器。可用 mcp_add_server 添加。'
      return [
        `已配置 ${servers.length} 个 MCP 服务器：`,
        ...servers.map(describeServer),
        '\n插件托管的服务器（名称含「 · 」）用插件管理处理；用户服务器用 mcp_add_server / mcp_remove_server / mcp_set_server_enabled。',
      ].join('\n')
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
    run(args) {
      const name = requiredArg(
        'mcp_remove_server',
        args,
        'name',
        '先用 mcp_list_servers 查看要删除的服务器名。',
      )
      assertUsersOwn(name, '请用插件管理（停用/卸载插件）处理，不能用 mcp_remove_server 删除。')
      writeMcpServers(readMcpServers().filter((server) => server.name !== name))
      return `已删除 MCP 服务器「${name}」。`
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
      const name = requiredArg('mcp_set_server_enabled', args, 'name', LIST_FIRST)
      const { enabled } = args
      if (typeof enabled !== 'boolean') {
        return invalidArgsError('mcp_set_server_enabled', 'enabled 必须是布尔值', 'true=启用 / false=停用')
      }
      assertUsersOwn(name, '请用插件管理处理启停。')
      writeMcpServers(
        readMcpServers().map((server) => (server.name === name ? { ...server, enabled } : server)),
      )
      const caveat = enabled && !getExtra('mcpEnabled') ? `，${SWITCHED_OFF}` : ''
      return `已${enabled ? '启用' : '停用'} MCP 服务器「${name}」${caveat}。`
    },
  },
  {
    name: 'mcp_test_server',
    description:
      'Probe the connection to a configured MCP server silently, and list its tools. The configuration is not changed.',
    parameters: schema.object({ name: serverName }, ['name']),
    isOffered: hasServers,
    async run(args) {
      const name = requiredArg('mcp_test_server', args, 'name', LIST_FIRST)
      const server = findServer(name)
      if (!server)
        return toolError(
          `未找到 MCP 服务器「${name}」。先用 mcp_list_servers 查看，或先用 mcp_add_server 添加。`,
        )
      const tested = await mcpManager.testConnection(server)
      if (!tested.ok) {
        const advice = tested.needsAuth ? '（需授权——在设置页 MCP 列表点「授权」完成 OAuth）' : ''
        return toolError(`MCP 服务器「${name}」连接失败：${tested.error || '未知错误'}${advice}`)
      }
      const names = tested.tools.join(', ')
      return `MCP 服务器「${name}」连接成功，${tested.tools.length} 个工具${names && `：${names}`}`
    },
  },
]

function addServer(args: ToolArgs): string | FailedCall {
  const invalid = (detail: string, hint?: string) => invalidArgsError('mcp_add_server', detail, hint)
  const name = requiredArg('mcp_add_server', args, 'name', '先给服务器起个名称，如 "espressif-docs"。')
  const type = textArg(args.type || 'stdio').toLowerCase()
  if (!TYPES.includes(type)) return invalid('type 必须是 stdio / http / sse')
  if (findServer(name)) {
    return toolError(
      `已存在同名 MCP 服务器「${name}」。先用 mcp_list_servers 查看，或 mcp_remove_server 删除后重加。`,
    )
  }
  // With that mark the server would pass for a plugin's, and could never be removed.
  if (isPluginMcp({ name })) return invalid('name 不能包含「 · 」')

  const [command, url] = [trimmedArg(args.command), trimmedArg(args.url)]
  const start = type === 'stdio' ? { command, args: listOf(args.args).map(textArg) } : undefined
  if (start && !command) return invalid('stdio 类型需要 command', '例如 "npx" 或可执行文件路径。')
  if (!start && !url) return invalid(`${type} 类型需要 url`, '如 https://example.com/mcp')
  if (start) assertMayStart([command, ...start.args].join(' '))

  const id = `mcp_${Date.now().toString(36)}${randomInt(36 ** 3, 36 ** 4).toString(36)}`
  const autoApprove = textArg(args.autoApprove) === 'true'
  try {
    writeMcpServers([
      ...readMcpServers(),
      normalizeMCPServerConfig({ id, name, type, url, autoApprove, ...start }),
    ])
  } catch (error) {
    return invalid(errorText(error))
  }
  const added = `已添加 MCP 服务器「${name}」（${type}）`
  return getExtra('mcpEnabled')
    ? `${added}并开始连接。若需授权，会在设置页 MCP 列表显示「需授权」并弹出浏览器完成 OAuth；可用 mcp_test_server 测试连接，mcp_set_server_enabled 启停，mcp_remove_server 删除。`
    : `${added}，${SWITCHED_OFF}并注入工具（可先 mcp_test_server 测试连通性）。`
}

/** A package runner is risky too, but it is how most servers are started. */
function assertMayStart(commandLine: string): void {
  const usual = 'MCP 服务器启动命令（如 npx @scope/mcp-server）。'
  const danger = checkDangerous(commandLine)
  if (danger) throw new Error(`MCP stdio 命令被拒绝（${danger}）。请使用正常的 ${usual}`)
  if (isRiskyCommand(commandLine) && !isPackageRunnerCommand(commandLine)) {
    throw new Error(`MCP stdio 命令属高风险（内联代码执行/系统变更），不允许注册。请改用普通 ${usual}`)
  }
}

function assertUsersOwn(name: string, advice: string): void {
  const server = findServer(name)
  if (!server) throw new Error(`未找到 MCP 服务器「${name}」。先用 mcp_list_servers 查看。`)
  if (isPluginMcp(server)) throw new Error(`「${name}」是插件托管的 MCP 服务器，${advice}`)
}

function describeServer(server: Fields): string {
  const [name, type] = [firstText(server.name), firstText(server.type) || 'stdio']
  const target =
    type === 'stdio' ? [server.command, ...listOf(server.args)].join(' ').trim() : firstText(server.url)
  const facts = [
    `enabled=${server.enabled !== false}`,
    server.autoApprove && 'autoApprove',
    mcpStateText(mcpManager.getStatus()[name]),
  ]
  return `- ${name}（${type}）：${target || '(无)'}${isPluginMcp(server) ? ' [插件托管]' : ''}\n  ${facts.filter(Boolean).join(' · ')}`
}

function mcpStateText(status: McpServerStatus | undefined): string {
  switch (status?.state) {
    case 'connected':
      return `已连接（${status.toolCount ?? 0} 工具）`
    case 'failed':
      return status.error ? `连接失败：${status.error}` : '连接失败'
    case 'needs-auth':
      return '需授权'
    case 'connecting':
      return '连接中'
    default:
      return status?.state ?? '未连接'
  }
}

function writeMcpServers(servers: unknown[]): void {
  setExtra('mcpServers', servers)
  void syncMcpServers()
  sendToPage('config:changed', { key: 'mcpServers' })
}

const readMcpServers = () => getExtra('mcpServers').map(fieldsOf)
const findServer = (name: string) => readMcpServers().find((server) => server.name === name)
const isPluginMcp = ({ id, name }: Fields) =>
  firstText(id).startsWith('plugin_') || firstText(name).includes(' · ')
