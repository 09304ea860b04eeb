import { readdirSync } from 'node:fs'
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import type { PluginTool } from '@larkspan/core/types/plugin.ts'
import { expect, test, vi } from 'vitest'
import { joinAgentTools } from '../../base/tools/joinedTools.ts'
import { pluginManager } from '../../toolchain/plugins/manager.ts'
import { addPlugin } from '../../toolchain/plugins/testing/freshProfile.ts'
import { builtInTools } from './builtInTools.ts'
import {
  buildToolDefinitions,
  getToolCategory,
  type ToolDefinitionOptions,
  whyNotCallable,
} from './catalogue.ts'
import { toolsAt } from './testing/toolsAt.ts'
import { deferTools } from './toolSearch.ts'

const namesOf = (defs: ToolDef[]) => defs.map(({ name }) => name)
const offered = (options: ToolDefinitionOptions) => namesOf(buildToolDefinitions(options))

test.each([
  ['generic', []],
  ['arduino', ['mcp_add_server', 'plugin_install']],
  [undefined, ['mcp_add_server', 'plugin_install']],
  ['product', ['mcp_add_server', 'plugin_start', 'plugin_install']],
])('a user who has nothing installed is offered, in a project of type %s, %j', (projectType, expected) => {
  toolsAt()
  const optional = ['skill_remove', 'mcp_add_server', 'mcp_test_server', 'plugin_start', 'plugin_install']
  expect(offered({ projectType }).filter((name) => optional.includes(name))).toEqual(expected)
})

test("plugins' tools and joined tools are offered where they apply, and answer and keep their category anywhere", async () => {
  const { call } = toolsAt()
  const status = {
    name: 'status',
    category: 'query',
    projectTypes: ['arduino'],
    transport: 'internal',
    internal: { service: 'toolchain', method: 'status' },
  }
  addPlugin('probe', { tools: [status as PluginTool] })
  joinAgentTools([
    {
      name: 'build_package',
      description: '',
      parameters: {},
      isOffered: ({ projectType }) => projectType === 'product',
      run: () => 'Built',
    },
  ])
  expect(offered({ projectType: 'product' }).slice(-2)).toEqual(['build_package', 'plugin_probe_status'])
  expect(offered({ projectType: 'python' }).join()).not.toMatch(/build_package|probe/)
  expect(['plugin_probe_status', 'plugin_uninstall', 'constructor'].map(getToolCategory)).toEqual([
    'query',
    'delete',
    'query',
  ])
  expect(await call('build_package')).toBe('Built')
  expect(await call('plugin_probe_status')).not.toMatch(/^Error/)
  expect(await call('constructor')).toBe('Error: Unknown tool: constructor')

  // Nobody is asked to allow what could only fail.
  pluginManager.deactivate('probe')
  const names = ['plugin_probe_status', 'mcp__docs__ask', 'constructor', 'plugin_uninstall', 'task']
  expect(names.map((name) => whyNotCallable(name, [])?.reason)).toEqual([
    '插件 probe 未声明工具 status',
    'MCP 服务器 docs 未连接',
    'Unknown tool: constructor',
    undefined,
    undefined,
  ])
})

test('a tool that is called by half its name is answered with its whole one, and offered', () => {
  const [compile, query] = ['plugin_kit-x_compile', 'mcp__db__run_query'].map(
    (name): ToolDef => ({ name, description: '', parameters: {} }),
  )
  const ask = (name: string) => whyNotCallable(name, [compile!, query!])
  for (const name of ['compile', 'kit_compile', 'plugin_kit_compile'])
    expect(ask(name)).toEqual({
      reason: expect.stringMatching(/^Unknown tool: \S*compile\. .* plugin_kit-x_compile$/),
      addTools: [compile],
    })
  expect(ask('run_query')?.reason).toContain(query!.name)
  expect(ask('precompile')).toEqual({ reason: 'Unknown tool: precompile' })
})

test('many tools wait behind tool_search, which hands out the best five', async () => {
  const define = (name: string): ToolDef => ({ name, description: 'Uses a serial port', parameters: {} })
  const all = [
    define('read_file'),
    ...[...'abcde'].map((name) => define(`mcp__s__${name}`)),
    define('plugin_p_serial'),
  ]
  expect(deferTools(all.slice(0, -1), 'openai').toolDefs).toEqual(all.slice(0, -1))
  expect(deferTools(all, 'Ollama').toolDefs).toEqual(all)
  const { toolDefs, deferredToolDefs } = deferTools(all, 'openai')
  expect(toolDefs).toMatchObject([
    { name: 'read_file' },
    { name: 'tool_search', description: expect.stringContaining('6') },
  ])

  const { call, execute } = toolsAt({}, { deferredToolDefs })
  expect(await execute('tool_search', { query: 'SERIAL port' }, {})).toMatchObject({
    addTools: [all[6], ...all.slice(1, 5)],
    text: expect.stringContaining('共 6 个匹配，已显示前 5'),
  })
  expect(await call('tool_search', { query: 'sql' })).toContain('另有 6 个')
})

test('the mode is switched only where a host allows it', async () => {
  const setAgentMode = vi.fn()
  expect(await toolsAt().call('set_agent_mode', { mode: 'auto' })).toMatch(/^Error: /)
  for (const mode of ['Plan', 'plan']) await toolsAt({}, { setAgentMode }).call('set_agent_mode', { mode })
  expect(setAgentMode.mock.calls).toEqual([['plan']])
})

test.each([[undefined], [null], [-1], [{}], ['a\0b']])(
  'every tool answers when all its arguments are %j',
  async (value) => {
    const { call, workspace } = toolsAt({ 'p/a': '' })
    for (const { name, parameters } of builtInTools.filter(({ name }) => !name.startsWith('web_'))) {
      const args = Object.fromEntries(Object.keys(parameters.properties ?? {}).map((key) => [key, value]))
      expect(await call(name, args), name).not.toMatch(
        /INVALID_TOOL_OUTPUT|is not a function|Cannot read prop/,
      )
    }
    expect(readdirSync(workspace).filter((name) => name !== '-1')).toEqual(['p'])
  },
  60_000,
)
