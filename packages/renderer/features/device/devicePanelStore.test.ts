import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { devicePanelStore } from './devicePanelStore.ts'
import { deviceSelectionStore } from './deviceSelectionStore.ts'
import { normalizeSelectorOptions } from './normalizeSelectorOptions.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const panel = () => devicePanelStore.getState()
const selection = () => deviceSelectionStore.getState()
const listOf = (value: string) => ({ ok: true, items: [{ value, label: value }] })

beforeEach(async () => {
  fakeCore.reset()
  selection().clearDeviceSelection()
  fakeCore.answer('plugins:getManifest', ({ id }) => ({ id }))
  fakeCore.answer('devicePanel:listItems', () => listOf('COM3'))
  await panel().refresh(ARDUINO_PLUGIN_ID)
})

test('ports are listed at once, boards only for the newest search', async () => {
  expect(Object.keys(panel().selectors)).toEqual(['port'])
  const late = Promise.withResolvers()
  fakeCore.answer('devicePanel:listItems', ({ query }) => (query === 'ar' ? late.promise : listOf(query)))
  const first = panel().loadSelector('board', 'ar')
  await panel().loadSelector('board', 'ard')
  late.resolve(listOf('ar'))
  await first
  expect(panel().selectors.board).toEqual({ items: listOf('ard').items, query: 'ard', loading: false })
})

test('a list that takes long holds up no other', async () => {
  const selectors = [{ id: 'slow' }, { id: 'quick' }]
  const late = Promise.withResolvers()
  fakeCore.answer('plugins:getManifest', ({ id }) => ({ id, devicePanel: { id: 'p', selectors } }))
  fakeCore.answer('devicePanel:listItems', ({ selectorId }) =>
    selectorId === 'slow' ? late.promise : listOf('a'),
  )
  const refreshing = panel().refresh('another')
  await expect.poll(() => panel().selectors.quick).toMatchObject({ loading: false })
  expect(panel().selectors.slow).toMatchObject({ loading: true })
  late.resolve(listOf('b'))
  await refreshing
})

test('while a search runs, only what matches it can be picked', async () => {
  fakeCore.answer('devicePanel:listItems', () => listOf('Arduino UNO'))
  await panel().loadSelector('board', 'uno')
  const search = panel().loadSelector('board', 'ESP32')
  expect(panel().selectors.board?.items).toEqual([])
  await search
})

test("a board's options join its id, and go with it", async () => {
  fakeCore.answer('devicePanel:loadOptions', ({ context }) =>
    context.fqbn === 'a:b:nano'
      ? {
          ok: true,
          options: [
            { id: 'cpu', value: 'new' },
            { id: 'usb', value: '' },
          ],
        }
      : { ok: false },
  )
  selection().select('board', 'a:b:nano')
  await panel().loadOptions()
  await panel().setOption('cpu', 'old')
  expect(selection().getFullFQBN()).toBe('a:b:nano:cpu=old')

  for (const shownPlugin of ['another', ARDUINO_PLUGIN_ID]) {
    await panel().refresh(shownPlugin)
    await panel().restoreOptions()
  }
  expect([selection().getFullFQBN(), panel().options.length]).toEqual(['a:b:nano:cpu=old', 2])

  selection().select('board', 'a:b:uno')
  await panel().loadOptions()
  expect([selection().getFullFQBN(), panel().options]).toEqual(['a:b:uno', []])
})

test("a port that the agent chose reaches the plugin's own list of ports", async () => {
  const selectors = [{ id: 'com', key: 'port' }]
  fakeCore.answer('plugins:getManifest', () => ({ devicePanel: { selectors, optionLoader: {} } }))
  fakeCore.answer('devicePanel:loadOptions', () => ({ ok: false }))
  await panel().refresh('own')
  selection().select('com', 'COM3')
  selection().select('port', 'COM4')
  await panel().loadOptions()
  expect(fakeCore.requests.at(-1)?.input).toMatchObject({ context: { port: 'COM4' } })
})

test('a capability gets each choice under its selector', () => {
  selection().select('board', 'a:b:c', 'Board C')
  selection().select('programmer', 'usbasp')
  expect(selection().buildCapabilityParams('/p', { name: 'p' })).toStrictEqual({
    projectPath: '/p',
    project: 'p',
    fqbn: 'a:b:c',
    board: 'a:b:c',
    programmer: 'usbasp',
    device: { board: { value: 'a:b:c', label: 'Board C' }, programmer: { value: 'usbasp', label: 'usbasp' } },
  })
})

test("an option's values may be texts or records", () => {
  expect(normalizeSelectorOptions(['80MHz', '', { name: 'cpu', value: 'x', label: 'CPU' }, {}])).toEqual([
    { value: '80MHz', label: '80MHz' },
    { value: 'cpu', label: 'CPU' },
  ])
})
