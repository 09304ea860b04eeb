import { expect, test, vi } from 'vitest'
import { uiStore } from '../../base/state/uiStore.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore } from '../editor/editorStore.ts'
import { workplaceStore } from './followAgentFiles.ts'
import { answer, send, settle } from './testing/playedCore.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.mock('../sound/playCompletionSound.ts')

test('the workbench follows the agent into its project, but not out of one that the user opened meanwhile', async () => {
  vi.stubGlobal('window', new EventTarget())
  fakeCore.answer('workspace:setCurrent', () => '/w')
  const projectAt = (path: string) => ({ path, name: path, mainFile: '', files: [], projectType: 'generic' })
  fakeCore.answer('project:listFiles', ({ projectPath }) => projectAt(projectPath))
  const agentWrites = async (path: string) => {
    fakeCore.send('ai:fileChanged', { path, content: '' })
    await settle()
    return editorStore.getState().project?.path
  }
  await editorStore.getState().openProject(projectAt('/w/a'))
  await send('a')
  expect(await agentWrites('/w/b/b.ino')).toBe('/w/b')
  expect(await agentWrites('/w/libraries/Servo/Servo.h')).toBe('/w/b')
  expect(await agentWrites('/w/notes.txt')).toBe('/w/b')
  await editorStore.getState().openProject(projectAt('/w/mine'))
  expect(await agentWrites('/w/b/c.ino')).toBe('/w/mine')
  expect(workplaceStore.getState().path).toBe('/w/b')
  expect(editorStore.getState()).toMatchObject({ openFiles: [{ id: '/w/b/c.ino' }], activeFileId: null })
  await answer('A')
  await send('b')
  expect(await agentWrites('/w/b/c.ino')).toBe('/w/b')
  await answer('B')
  await editorStore.getState().closeSketch()
})

test('the agent’s other project opens once the user pauses in their typing', async () => {
  const projectAt = (path: string) => ({ path, name: path, mainFile: '', files: [], projectType: 'generic' })
  fakeCore.answer('project:listFiles', ({ projectPath }) => projectAt(projectPath))
  const { openProject, closeSketch } = editorStore.getState()
  const shown = () => editorStore.getState().project?.path
  await openProject(projectAt('/w/a'))
  await send('a')
  const page = Object.assign(new EventTarget(), { activeElement: { closest: () => ({}) } })
  vi.stubGlobal('document', page)
  fakeCore.send('ai:projectCreated', { path: '/w/b', name: 'b' })
  for (const _key of 'abc') {
    await vi.advanceTimersByTimeAsync(1500)
    page.dispatchEvent(new Event('keydown'))
  }
  expect(shown()).toBe('/w/a')
  await vi.advanceTimersByTimeAsync(2000)
  expect(shown()).toBe('/w/b')
  vi.stubGlobal('document', undefined)
  await closeSketch()
})

test.each([
  ['the agent’s file opens', { path: '/w/p/b.h' }, ['mine', 'new']],
  ['one that was cut is read whole', { path: '/w/p/b.h', cut: true }, ['mine', 'whole']],
  ['a binary one does not open', { path: '/w/p/b.bin', binary: true }, ['mine']],
  ['nor one of a copy elsewhere', { path: '/tmp/copy/a.ino' }, ['mine']],
  ['nor one that the user restored', { path: '/w/p/b.h', source: 'user' }, ['mine']],
  ['unsaved edits outlive the agent’s write', { path: '/w/p/a.ino' }, ['mine']],
  ['and its deletion', { path: '/w/p/a.ino', deleted: true }, ['mine']],
  ['but not the user’s own restoring', { path: '/w/p/a.ino', source: 'user' }, ['new']],
] as const)('%s', async (_what, change, tabs) => {
  fakeCore.answer('project:readFile', () => 'whole')
  uiStore.setState({ currentWorkspace: '/w' })
  editorStore.setState({ openFiles: [], staleFiles: {} })
  editorStore.getState().openFile('/w/p/a.ino', 'old')
  editorStore.getState().updateFileContent('/w/p/a.ino', 'mine')
  fakeCore.send('ai:fileChanged', { content: 'new', ...change })
  await settle()
  expect(editorStore.getState().openFiles.map(({ content }) => content)).toEqual(tabs)
})
