import type { PluginTool } from '@larkspan/core/types/plugin.ts'
import { beforeEach, expect, test } from 'vitest'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import {
  buildPluginPromptSection,
  collectPluginToolDefs,
  describeHiddenPluginTools,
  findPluginTool,
  getPluginToolCategory,
} from './agentTools.ts'

const tool = (name: string, rest: Partial<PluginTool> = {}): PluginTool => ({
  name,
  transport: 'cli',
  ...rest,
})
const parameters = {
  type: 'object',
  properties: { port: { type: 'string' }, baud: { type: 'integer' } },
  required: ['port'],
}
const LONG = `read_${'very_'.repeat(20)}slowly`

beforeEach(() => {
  freshProfile()
  addPlugin('kit', {
    tools: [
      tool('look', { category: 'query', description: '{defaultFQBN} on {defaultPort}, {other}', parameters }),
      tool('flash_all', { category: 'risky', projectTypes: ['firmware'] }),
    ],
  })
  addPlugin('case', { tools: [tool('print', { projectTypes: ['product'] })] })
  addPlugin('off', { tools: [tool('look', { category: 'query' })] }, false)
})

test.each([
  ['', ['plugin_kit_look', 'plugin_kit_flash_all', 'plugin_case_print']],
  ['product', ['plugin_kit_look', 'plugin_kit_flash_all', 'plugin_case_print']],
  ['firmware', ['plugin_kit_look', 'plugin_kit_flash_all']],
  ['python', ['plugin_kit_look']],
])('the tools offered for the project type "%s"', (projectType, names) => {
  expect(collectPluginToolDefs('', '', projectType).map(({ name }) => name)).toEqual(names)
})

test('a definition names the chosen port and board, and only a query runs beside others', () => {
  expect(collectPluginToolDefs('COM3', '', 'firmware')).toEqual([
    { name: 'plugin_kit_look', description: 'none on COM3, {other}', parameters, concurrencySafe: true },
    {
      name: 'plugin_kit_flash_all',
      description: '',
      parameters: { type: 'object', properties: {} },
      concurrencySafe: false,
    },
  ])
  const names = ['plugin_kit_look', 'plugin_kit_flash_all', 'plugin_off_look', 'read_file']
  expect(names.map(getPluginToolCategory)).toEqual(['query', 'modify', 'modify', 'modify'])
})

test('no name and no parameter is such that a model service would refuse the request', () => {
  const pin = { description: 'Pin', default: 3 }
  addPlugin('lab', {
    tools: [
      tool('read temperature', {
        category: 'query',
        parameters: { properties: { pin, list: { type: 'array' } } },
      }),
      tool('读取温度', { category: 'query' }),
      tool(LONG, { category: 'query' }),
    ],
  })
  const defs = collectPluginToolDefs().filter(({ name }) => name.startsWith('plugin_lab_'))
  expect(defs.map(({ name }) => name)).toEqual([
    expect.stringMatching(/^plugin_lab_read_temperature_\w{8}$/),
    expect.stringMatching(/^plugin_lab_\w+$/),
    expect.stringMatching(/^plugin_lab_read_\w{48}$/),
  ])
  expect(defs[0]!.parameters).toEqual({
    type: 'object',
    properties: { pin: { type: 'string', description: 'Pin' }, list: { type: 'array', items: {} } },
  })
  expect(defs.map(({ name }) => findPluginTool(name)?.toolName)).toEqual([
    'read temperature',
    '读取温度',
    LONG,
  ])
  for (const { name } of defs) expect(buildPluginPromptSection()).toContain(name)
  expect(describeHiddenPluginTools()).not.toMatch(/read temperature|读取温度/)
})

test('the prompt has a line only for a plugin that has tools to offer', () => {
  expect(buildPluginPromptSection('firmware')).toBe(
    '  - 插件「KIT」提供的工具（工具名以 plugin_kit_ 为前缀，参数见工具定义）：plugin_kit_look / plugin_kit_flash_all',
  )
  expect(describeHiddenPluginTools('firmware')).toBe(
    '  - Arguments after plugin_kit_: look(port, baud?), flash_all()',
  )
})
