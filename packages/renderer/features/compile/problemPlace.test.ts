import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore } from '../editor/editorStore.ts'
import { jumpStore } from '../editor/openPath.ts'
import { goToProblem } from './problemPlace.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.stubGlobal('window', { innerWidth: 1400 })

test.each([
  ['a file of the project', 'src/a.cpp', '/p/src/a.cpp', undefined],
  ['a header of the core, read-only', '/core/Print.h', '/core/Print.h', true],
])('a problem leads into %s, and past Chinese text', async (_what, file, id, readOnly) => {
  const text = '\nsay("你好"); oops();'
  fakeCore.answer('project:readFile', ({ path }) =>
    path.startsWith('/p/') ? text : Promise.reject('denied'),
  )
  fakeCore.answer('compile:readSource', () => text)
  editorStore.setState({
    project: { name: 'p', path: '/p', mainFile: '', files: [], projectType: 'arduino' },
  })
  await goToProblem({ file, line: 2, column: 16, message: '', category: 'error' })
  expect(editorStore.getState().openFiles.at(-1)?.readOnly).toBe(readOnly)
  expect(jumpStore.getState().jump).toEqual({ fileId: id, place: { line: 2, column: 12 } })
})
