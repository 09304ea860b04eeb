import { expect, test, vi } from 'vitest'
import { confirmStore } from '../../base/kit/askToConfirm.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore, findTab } from '../editor/editorStore.ts'
import { createEntry, deleteEntry, renameEntry } from './fileActions.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.stubGlobal('window', new EventTarget())

test.each([
  ['saves its unsaved edits', 'old', 'mine'],
  ["never writes over another program's work", 'theirs', 'theirs'],
])('renaming a file %s', async (_what, onDisk, expected) => {
  const disk: Record<string, string> = { '/p/a.h': 'old' }
  const project = { name: 'p', path: '/p', mainFile: '', files: [], projectType: 'generic' }
  fakeCore.answer('project:readFile', ({ path }) => disk[path])
  fakeCore.answer('project:save', ({ path, content }) => void (disk[path] = content))
  fakeCore.answer('project:listFiles', () => project)
  fakeCore.answer('project:renameFile', ({ newRel }) => {
    disk[`/p/${newRel}`] = disk['/p/a.h']!
    return `/p/${newRel}`
  })
  editorStore.setState({ ...editorStore.getInitialState(), project })
  editorStore.getState().openFile('/p/a.h', 'old')
  editorStore.getState().updateFileContent('/p/a.h', 'mine')
  disk['/p/a.h'] = onDisk

  expect(await renameEntry({ name: 'a.h', relPath: 'a.h', fullPath: '/p/a.h' }, 'b.h')).toBe(true)
  expect([disk['/p/b.h'], findTab('/p/b.h')?.content]).toEqual([expected, 'mine'])
})

test('a new file opens', async () => {
  const project = { name: 'p', path: '/p', mainFile: '', files: [], projectType: 'generic' }
  fakeCore.answer('project:addFile', ({ projectPath, relPath }) => `${projectPath}/${relPath}`)
  fakeCore.answer('project:readFile', () => '')
  fakeCore.answer('project:listFiles', () => project)
  editorStore.setState({ ...editorStore.getInitialState(), project })
  expect(await createEntry('file', 'Motor.ino')).toBe(true)
  expect(editorStore.getState().activeFileId).toBe('/p/Motor.ino')
})

test.each([true, false])('where there is no trash, deleting asks once more, and gets %j', async (isMeant) => {
  const project = { name: 'p', path: '/p', mainFile: '', files: [], projectType: 'generic' }
  fakeCore.answer('project:listFiles', () => project)
  fakeCore.answer('project:deleteFile', ({ isForGood }) => isForGood)
  editorStore.setState({ ...editorStore.getInitialState(), project })
  editorStore.getState().openFile('/p/a.h', 'mine')
  const deletion = deleteEntry({ name: 'a.h', relPath: 'a.h', fullPath: '/p/a.h' })
  for (const isConfirmed of [true, isMeant]) {
    const question = await vi.waitUntil(() => confirmStore.getState().open)
    question.answer(isConfirmed)
  }
  expect([await deletion, findTab('/p/a.h') === undefined]).toEqual([isMeant, isMeant])
})
