import { expect, test } from 'vitest'
import type { PluginManifest, PluginTool } from '../types/plugin.ts'
import { impliedCapabilities, mergeCapabilities } from './capabilities.ts'

const plugin = (rest: Partial<PluginManifest>): PluginManifest => ({
  id: 'p',
  name: 'P',
  version: '1',
  ...rest,
})
const tool = (service: string, method: string): PluginTool => ({
  name: method,
  transport: 'internal',
  internal: { service, method },
})

test('declared capabilities come first, and tools add theirs once', () => {
  const tools = [tool('arduinoCli', 'compile'), tool('library', 'install'), tool('state', 'constructor')]
  const manifest = plugin({ capabilities: { flash: null, compile: null }, tools })
  expect(impliedCapabilities(manifest)).toEqual(['flash', 'compile', 'library-manage'])
})

test('the older free-text list is shown but provides nothing', () => {
  const manifest = plugin({ capabilities: ['skills', 'upload'], tools: [tool('arduinoCli', 'compile')] })
  expect(impliedCapabilities(manifest)).toEqual(['compile'])
  expect(mergeCapabilities(manifest)).toEqual(['skills', 'upload', 'compile'])
})
