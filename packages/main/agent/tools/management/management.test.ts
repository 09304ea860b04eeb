/*
 * Runs the management tools through the `call` that `toolsAt` returns, which takes a tool's name
 * with its arguments and resolves to the text of the answer. A refusal arrives there as text that
 * begins with "Error: ", so no test catches an exception. The lifecycle tests for a server, a
 * skill and a plugin are chains in which each step needs the state that the one before has left.
 * The tables cover which calls must be confirmed and which are refused. Effects are checked in the
 * settings and the plugin manager as well as in the answers.
 */
import { expect, onTestFinished, test } from 'vitest'
import { getExtra, setExtra } from '../../../base/settings/store.ts'
import { mcpManager } from '../../../toolchain/mcp/mcpManager.ts'
import { pluginManager } from '../../../toolchain/plugins/manager.ts'
import { changeEntry, type RegistryEntry } from '../../../toolchain/plugins/registry.ts'
import { addPlugin } from '../../../toolchain/plugins/testing/freshProfile.ts'
import { getToolCategory, getToolForceConfirm } from '../catalogue.ts'
import { toolsAt } from '../testing/toolsAt.ts'

/**
 * Speaks JSON-RPC over stdio, one message a line, and picks the answer by method. The client's own
 * protocol version is sent back, so the handshake agrees on whichever it asks for. A notification
 * has no id and must get no answer.
 */
const ECHO_SERVER = `
require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params } = JSON.parse(line)
  const result = {
    initialize: { protocolVersion: params?.protocolVersion, capabilities: { tools: {} }, serverInfo: { name: 'e', version: '1' } },
    'tools/list': { tools: [{ name: 'get_echo', inputSchema: { type: 'object' } }] },
    'tools/call': { content: [{ type: 'text', text: params?.arguments?.text }] },
  }[method]
  if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result }))
})`

test('an MCP server is added, tested, used, switched off and removed', { timeout: 60_000 }, async () => {
  // The `.cjs` ending makes Node load the file as CommonJS, which its `require` needs.
  const { call, at, sent } = toolsAt({ 'server.cjs': ECHO_SERVER })
  // Registered before anything connects, so the child process is ended even if an expectation
  // fails halfway.
  onTestFinished(() => mcpManager.disconnectAll())
  setExtra('mcpEnabled', true)
  const name = 'echo'
  await call('mcp_add_server', {
    name,
    command: process.execPath,
    args: [at('server.cjs')],
    autoApprove: true,
  })
  // One write to the settings sends one event.
  expect(sent('config:changed')).toEqual([{ key: 'mcpServers' }])
  expect(await call('mcp_test_server', { name })).toContain('1 个工具：get_echo')
  // Polled, because adding starts the synchronisation without waiting for it.
  await expect.poll(() => call('mcp_list_servers')).toContain('autoApprove · 已连接（1 工具）')
  expect(await call('mcp__echo__get_echo', { text: 'hello' })).toBe('hello')
  expect([getToolCategory('mcp__echo__get_echo'), getToolForceConfirm('mcp_add_server')]).toEqual([
    'query',
    true,
  ])

  await call('mcp_set_server_enabled', { name, enabled: false })
  // Disconnecting is not awaited either, so for a moment the tool may still answer.
  await expect.poll(() => call('mcp__echo__get_echo', { text: 'hello' })).toMatch(/^Error: /)
  await call('mcp_remove_server', { name })
  expect(getExtra('mcpServers')).toEqual([])
})

// Follows `bringsInPlugin`: a refusal without a shipped digest asks, and one with a digest does
// not. Installation from a folder asks without a look at the registry.
test.each<[what: string, tool: string, entry: Partial<RegistryEntry>, isAsked: boolean]>([
  ['start of a plugin that the user has declined', 'plugin_start', { refusal: 'declined' }, true],
  ['restart of one that nobody has agreed to yet', 'plugin_restart', { refusal: 'switchedOff' }, true],
  ['start of any other', 'plugin_start', {}, false],
  ["start of the program's own", 'plugin_start', { refusal: 'switchedOff', shippedDigest: 'd' }, false],
  ['installation from a folder', 'plugin_dev_install', {}, true],
])('the %s', (_what, tool, entry, isAsked) => {
  toolsAt()
  addPlugin('p', {}, false)
  changeEntry('p', entry)
  expect(getToolForceConfirm(tool, { id: 'p' })).toBe(isAsked)
})

// Each reason is a piece of a regular expression. "HTTP" gets as far as the check of the address,
// which shows that the type is lower-cased first. The text 'true' is refused as no boolean before
// the plugin's ownership is looked at.
test.each([
  ['mcp_add_server', { name: 'P · s', command: 'x' }, '已存在同名'],
  ['mcp_add_server', { name: 'n', command: 'node', args: ['-e', '1'] }, '高风险'],
  ['mcp_add_server', { name: 'n', command: 'npx', args: ['x;', 'mkfs'] }, '被拒绝（mkfs）'],
  ['mcp_add_server', { name: 'n', type: 'HTTP', url: 'nowhere' }, '参数无效.*nowhere'],
  ['mcp_remove_server', { name: 'P · s' }, '插件托管'],
  ['mcp_set_server_enabled', { name: 'P · s', enabled: false }, '插件托管'],
  ['mcp_set_server_enabled', { name: 'P · s', enabled: 'true' }, '布尔值'],
])('%s refuses %j', async (tool, args, reason) => {
  const { call } = toolsAt()
  const servers = [{ id: 'plugin_p_s', name: 'P · s', command: 'x' }]
  setExtra('mcpServers', servers)
  expect(await call(tool, args)).toMatch(new RegExp(`^Error: .*${reason}`))
  // A refusal must leave the settings exactly as they were.
  expect(getExtra('mcpServers')).toEqual(servers)
})

test('a skill is added, loaded, switched off and removed by the name that it was given', async () => {
  const { call } = toolsAt()
  const name = 'Review Pins'
  await call('skill_add', { name, description: 'Checks pins', prompt: 'Look at every pin.' })
  expect(await call('skill', { name })).toMatch(/（id: review-pins）\n\nLook at every pin\.$/)
  await call('skill_toggle', { name, enabled: false })
  expect(JSON.parse(await call('skill_list'))).toMatchObject([{ id: 'review-pins', enabled: false }])
  await call('skill_remove', { name })
  expect(await call('skill_list')).toBe('[]')
  // Fails because the tool looks the skill up first; the store alone would report success.
  expect(await call('skill_remove', { name })).toMatch(/^Error: /)
})

test('a plugin is started, restarted, stopped and removed', async () => {
  const { call } = toolsAt()
  const id = 'probe'
  addPlugin(id, {}, false)
  expect(await call('plugin_start', { id })).toMatch(/^已启动/)
  await call('plugin_stop', { id })
  expect(pluginManager.isActive(id)).toBe(false)
  // The plugin was stopped above. The restart switches it on and then finds no backend, which is
  // why the list below shows it active.
  expect(await call('plugin_restart', { id })).toContain('无需重启')
  expect(JSON.parse(await call('list_plugins'))).toMatchObject([{ id, active: true }])
  await call('plugin_uninstall', { id })
  expect(await call('set_plugin_active', { id, active: true })).toContain('未安装')
})
