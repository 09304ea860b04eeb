import type { PluginCommand } from '@larkspan/core/types/plugin.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { toastStore } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore } from '../editor/editorStore.ts'
import { activeFileArgs, fileRefusal, runPluginCommand } from './pluginCommands.ts'
import {
  commandEntry,
  commandsForPlacement,
  pluginContributionStore,
  pluginToolLabel,
} from './pluginContributionStore.ts'
import { pluginTabs } from './pluginTabs.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const RENDER: PluginCommand = { id: 'render', title: 'Render', kind: 'action', placement: 'plugin.panel' }
const ENTRY = commandEntry({ pluginId: 'cad', pluginName: 'CAD' }, RENDER)

test('the active plugins contribute, and a broken one is left out', async () => {
  fakeCore.answer('plugins:list', () => ['broken', 'cad', 'off'].map((id) => ({ id, active: id !== 'off' })))
  fakeCore.answer('plugins:getManifest', ({ id }) => {
    if (id === 'broken') throw new Error('unreadable')
    const commands = [
      RENDER,
      { ...RENDER, id: 'secret', hidden: true },
      { ...RENDER, id: 'run', when: 'activeToolchain' },
    ]
    return { id, name: 'CAD', commands, tools: [{ name: 'cut', description: 'Cut it\nin two' }] }
  })
  await pluginContributionStore.getState().refresh()
  const { byPlacement, pluginItems } = pluginContributionStore.getState()
  expect(pluginItems.map(({ pluginId }) => pluginId)).toEqual(['cad'])
  expect(commandsForPlacement(byPlacement, 'plugin.panel', {})).toEqual([ENTRY])
  expect(pluginToolLabel('plugin_cad_cut')).toBe('Cut it')
})

test.each([
  [{ ok: true, text: 'Rendered' }, ['Rendered']],
  [{ ok: true, text: '' }, []],
  [{ ok: true, text: 'OK (exit 0):\n(无输出)', output: '' }, ['Done']],
  [{ ok: true, text: `OK (exit 0):\n${'x'.repeat(4_000)}`, output: 'x' }, [`${'x'.repeat(200)}…`]],
  [{ ok: false, text: 'FAILED (exit 1):\nno model' }, ['The command failed: FAILED (exit 1):\nno model']],
  [
    { ok: false, text: `FAILED (exit 1):\n${'.'.repeat(200)}`, output: `${'.'.repeat(4_000)}no model` },
    [`The command failed: FAILED (exit 1):\n${'.'.repeat(83)} … ${'.'.repeat(92)}no model`],
  ],
  [{ ok: false, text: '(cancelled)', cancelled: true }, []],
])('the answer %j shows %j', async (answer, shown) => {
  toastStore.setState({ toasts: [] })
  fakeCore.answer('command:invoke', () => answer)
  await runPluginCommand(ENTRY, {})
  expect(toastStore.getState().toasts.map(({ text }) => text)).toEqual(shown)
})

test('the program behind a button finds what was typed', async () => {
  vi.stubGlobal('window', new EventTarget())
  onTestFinished(() => void vi.unstubAllGlobals())
  fakeCore.answer('project:readFile', () => 'cube(1);')
  editorStore.getState().openFile('/w/case.scad', 'cube(1);')
  editorStore.getState().updateFileContent('/w/case.scad', 'cube(2);')
  await runPluginCommand(ENTRY, {})
  expect(fakeCore.requests.slice(-2)).toMatchObject([
    { channel: 'project:save', input: { content: 'cube(2);' } },
    { channel: 'command:invoke' },
  ])
})

test('a command can open a view of its plugin', async () => {
  fakeCore.answer('command:invoke', () => ({
    ok: true,
    openView: { pluginId: 'cad', view: { id: 'preview' } },
  }))
  await runPluginCommand(ENTRY, {})
  expect([uiStore.getState().leftPanelTab, pluginTabs.getState().ofPlugin]).toEqual([
    'plugin:cad',
    { cad: 'preview' },
  ])
})

test.each([
  ['C:\\Work\\models\\case.SCAD', 'c:\\work', 'models/case.SCAD', 'models/case.stl'],
  ['/work-old/case.SCAD', '/work', 'case.SCAD', 'case.stl'],
])('%s in the workspace %s is %s', (filePath, workspace, activeFile, out) => {
  expect(activeFileArgs({ filePath, fileName: 'case.SCAD' }, workspace)).toEqual({ activeFile, out })
})

test.each([
  ['\\.scad$', 'a.SCAD', undefined],
  ['\\.scad$', undefined, 'This command needs a .scad file. Open the .scad file first.'],
  ['(', 'a.scad', 'This command needs a .( file. Open the right file first.'],
])('the pattern %s with the file %s', (filePattern, file, refusal) => {
  expect(fileRefusal({ ...RENDER, filePattern }, file)).toBe(refusal)
})
