import type { PluginTool } from '@larkspan/core/types/plugin.ts'
import { beforeEach, expect, test } from 'vitest'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import {
  buildPluginPromptSection,
  collectPluginToolDefs,
  describeHiddenPluginTools,
  getPluginToolCategory,
} from './agentTools.ts'

const tool = (name: string, rest: Partial<PluginTool> = {}): PluginTool => ({
  name,
  transport: 'cli',
  ...rest,
})
const parameters = { type: 'object', properties: { port: { type: 'string' }, baud: {} }, required: ['port'] }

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

test('the prompt has a line only for a plugin that has tools to offer', () => {
  expect(buildPluginPromptSection('firmware')).toBe(
    '  - 插件「KIT」提供的工具（工具名以 plugin_kit_ 为前缀，参数见工具定义）：plugin_kit_look / plugin_kit_flash_all',
  )
  expect(describeHiddenPluginTools('firmware')).toBe(
    '  - Arguments after plugin_kit_: look(port, baud?), flash_all()',
  )
})
