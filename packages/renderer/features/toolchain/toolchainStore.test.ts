import type { ToolchainInfo } from '@larkspan/core/types/plugin-runtime.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore } from '../editor/editorStore.ts'
import { toolchainStore } from './toolchainStore.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const CLI = { pluginId: 'cli', name: 'CLI' }
const store = () => toolchainStore.getState()
const bindings = () =>
  fakeCore.requests.filter(({ channel }) => channel === 'toolchain:set').map(({ input }) => input)

const open = (path: string) =>
  editorStore.setState({ project: { name: '', path, mainFile: '', files: [], projectType: 'arduino' } })

function found(source: 'inferred' | 'descriptor', pluginId = 'cli'): ToolchainInfo {
  const toolchain = { ...CLI, pluginId, capabilities: [], needsBoard: true, needsPort: true, source }
  return { toolchain, needsToolchain: true, noDescriptor: source === 'inferred' }
}

beforeEach(() => {
  fakeCore.reset()
  toolchainStore.setState({ info: null, resolvedPath: '', prompt: null })
  open('/a')
  fakeCore.answer('toolchain:set', () => ({ ok: true, info: found('descriptor') }))
  fakeCore.answer('plugins:list', () => [
    { id: 'cli', name: 'CLI', active: true, capabilities: ['compile'] },
    { id: 'off', name: 'Off', active: false, capabilities: ['compile'] },
    { id: 'probe', name: 'Probe', active: true, capabilities: ['debug'] },
  ])
})

test('an inferred toolchain is offered, and bound when the offer is dismissed', async () => {
  fakeCore.answer('toolchain:resolve', () => found('inferred'))
  await store().loadForProject('/a')
  expect(store().prompt).toEqual({ projectPath: '/a', matched: CLI, candidates: [CLI] })
  await store().dismissPrompt()
  await store().persistInferred()
  expect(bindings()).toEqual([{ projectPath: '/a', pluginId: 'cli' }])
  expect(store()).toMatchObject({ prompt: null, info: { source: 'descriptor' } })
})

test('the offer to enable a plugin stays until that has worked', async () => {
  fakeCore.answer('toolchain:resolve', () => ({
    toolchain: null,
    needsToolchain: true,
    inactiveMatches: [CLI],
  }))
  await store().loadForProject('/a')
  fakeCore.answer('toolchain:resolve', () => found('inferred'))
  fakeCore.answer('plugins:setActive', () => ({ ok: false, error: 'broken' }))
  await store().enablePlugin('cli')
  expect(store().prompt?.enable).toEqual(CLI)

  fakeCore.answer('plugins:setActive', () => ({ ok: true }))
  await store().enablePlugin('cli')
  expect(store().prompt).toEqual({ projectPath: '/a', matched: CLI, candidates: [CLI] })
})

test('a plugin that is ready when another project is open builds that one only if it fits', async () => {
  const isOff = { toolchain: null, needsToolchain: true, inactiveMatches: [CLI] }
  fakeCore.answer('toolchain:resolve', () => isOff)
  await store().loadForProject('/a')
  const isReady = Promise.withResolvers()
  fakeCore.answer('plugins:setActive', () => isReady.promise)
  const enabling = store().enablePlugin('cli')

  open('/python')
  fakeCore.answer('toolchain:resolve', ({ projectPath }) =>
    projectPath === '/a' ? found('inferred') : { toolchain: null, needsToolchain: false },
  )
  await store().loadForProject('/python')
  isReady.resolve({ ok: true })
  await enabling
  expect(store()).toMatchObject({ info: null, needsToolchain: false, prompt: null, resolvedPath: '/python' })
})

test('who has declined to enable the plugin is asked that again, not sent to install one', async () => {
  const isOff = { toolchain: null, needsToolchain: true, inactiveMatches: [CLI] }
  fakeCore.answer('toolchain:resolve', () => isOff)
  await store().loadForProject('/a')
  await store().dismissPrompt()
  await store().requestManualSelect('/a')
  expect(store().prompt?.enable).toEqual(CLI)

  expect(fakeCore.requests.at(-2)).toMatchObject({ channel: 'plugins:setActive', input: { active: false } })

  fakeCore.answer('toolchain:resolve', () => ({ ...isOff, inactiveMatches: [{ ...CLI, isDeclined: true }] }))
  toolchainStore.setState({ prompt: null })
  await store().loadForProject('/b')
  expect(store().prompt).toBeNull()

  fakeCore.answer('toolchain:resolve', () => ({ ...isOff, inactiveMatches: [] }))
  await store().requestManualSelect('/a')
  expect(store().prompt).toEqual({ projectPath: '/a', matched: null, candidates: [CLI] })
})

test('switching off the plugin of the open project asks nothing until that is opened again', async () => {
  fakeCore.answer('toolchain:resolve', () => found('descriptor'))
  await store().loadForProject('/a')
  fakeCore.answer('toolchain:resolve', () => ({ toolchain: null, inactiveMatches: [CLI] }))
  await store().loadForProject('/a')
  expect(store()).toMatchObject({ info: null, prompt: null })
  await store().loadForProject()
  await store().loadForProject('/a')
  expect(store().prompt?.enable).toEqual(CLI)
})

test('the newest project wins over an answer that comes late', async () => {
  const late = Promise.withResolvers<ToolchainInfo>()
  fakeCore.answer('toolchain:resolve', ({ projectPath }) =>
    projectPath === '/a' ? late.promise : found('descriptor', 'idf'),
  )
  const first = store().loadForProject('/a')
  await store().loadForProject('/b')
  late.resolve(found('inferred'))
  await first
  expect(store()).toMatchObject({ info: { pluginId: 'idf' }, prompt: null, loading: false })
})
