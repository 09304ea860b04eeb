import { beforeEach, expect, test, vi } from 'vitest'
import { preferences } from '../base/state/preferences.ts'
import { fakeCore } from '../base/testing/fakeBridge.ts'
import { loadSettings } from './loadSettings.ts'

vi.mock('../base/bridge.ts', () => import('../base/testing/fakeBridge.ts'))
beforeEach(fakeCore.reset)

test('a senseless value or a failed request costs only its own setting', async () => {
  const stored = {
    theme: 'dark',
    language: 'fr',
    editorFontSize: 0,
    editorTabSize: 4,
    workspacePath: '/saved',
  }
  fakeCore.answer('config:getAll', () => stored)
  fakeCore.answer('config:get', () => '/resolved')
  fakeCore.answer('workspace:getCurrent', () => Promise.reject(new Error('gone')))
  await loadSettings()
  const taken = { language: 'zh-CN', theme: 'dark', editorTabSize: 4, workspacePath: '/resolved' }
  expect(preferences.getState()).toEqual({ ...preferences.getInitialState(), ...taken })
})

const migrations: [what: string, stored: object, written: object | undefined][] = [
  ['of today are left alone', { 'acme-one': 'fast' }, undefined],
  [
    'of custom models get their model’s key',
    { custom_1: 'deep', custom_gone: 'fast' },
    { 'acme-one': 'deep' },
  ],
  ['never replace one of today', { custom_1: 'deep', 'acme-one': 'fast' }, { 'acme-one': 'fast' }],
  [
    'of retired models go to the successor, the older first',
    { 'minimax-MiniMax-M2.7': 'fast', 'minimax-MiniMax-M2.5': 'deep' },
    { 'minimax-MiniMax-M3.1-Flash': 'deep' },
  ],
]
test.each(migrations)('thinking levels %s', async (_what, thinkingLevels, written) => {
  const customModels = [{ id: 'custom_1', provider: 'acme', model: 'one' }]
  fakeCore.answer('config:set', () => ({ ok: true }))
  fakeCore.answer('config:getAll', () => ({ thinkingLevels, customModels }))
  await loadSettings()
  expect(fakeCore.requests.find(({ channel }) => channel === 'config:set')?.input.value).toEqual(written)
})
