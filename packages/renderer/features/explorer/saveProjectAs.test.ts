import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore } from '../editor/editorStore.ts'
import { baseName } from '../editor/paths.ts'
import { saveProjectAs } from './saveProjectAs.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.stubGlobal('window', new EventTarget())

const projectOf = (path: string, ...names: string[]): ProjectInfo => ({
  name: baseName(path),
  path,
  mainFile: '',
  projectType: 'arduino',
  files: names.map((name) => ({ name, path: `${path}/${name}`, relativePath: name, size: 1, isDir: false })),
})

test('what is typed while a project is copied goes into the copy alone', async () => {
  const disk: Record<string, string> = { '/w/Old/Old.ino': 'a', '/w/Old/b.h': 'b' }
  const { openProject, openFile, updateFileContent } = editorStore.getState()
  fakeCore.answer('project:readFile', ({ path }) => disk[path])
  fakeCore.answer('project:save', ({ path, content }) => (disk[path] = content))
  fakeCore.answer('project:saveAs', () => '/x/New')
  fakeCore.answer('project:saveAsCopy', () => {
    Object.assign(disk, { '/x/New/New.ino': 'a', '/x/New/b.h': 'b' })
    updateFileContent('/w/Old/Old.ino', 'a typed')
    updateFileContent('/w/Old/b.h', 'b typed')
    return projectOf('/x/New', 'New.ino', 'b.h')
  })
  await openProject(projectOf('/w/Old', 'Old.ino', 'b.h'))
  openFile('/w/Old/b.h', 'b')

  await saveProjectAs()
  expect(editorStore.getState().project?.path).toBe('/x/New')
  expect(disk).toEqual({
    '/w/Old/Old.ino': 'a',
    '/w/Old/b.h': 'b',
    '/x/New/New.ino': 'a typed',
    '/x/New/b.h': 'b typed',
  })
})
