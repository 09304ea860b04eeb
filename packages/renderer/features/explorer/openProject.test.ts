import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { jumpStore } from '../editor/openPath.ts'
import { openProjectFromDialog } from './openProject.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.stubGlobal('window', new EventTarget())

test('the editor takes the keyboard with a project, and not again once its unsaved texts are compared', async () => {
  const path = '/p/a.txt'
  const files = [{ name: 'a.txt', path, relativePath: 'a.txt', size: 1, isDir: false }]
  const project: ProjectInfo = { name: 'p', path: '/p', mainFile: '', projectType: 'generic', files }
  fakeCore.answer('project:open', () => project)
  fakeCore.answer('unsaved:find', () => [{ path, content: 'mine', savedContent: '' }])
  fakeCore.answer('project:readFile', () => {
    jumpStore.setState({ jump: undefined }) // the editor has followed it
    return ''
  })
  const jumps: unknown[] = []
  jumpStore.subscribe(({ jump }) => jump && jumps.push(jump.fileId))
  await openProjectFromDialog()
  expect([jumps, jumpStore.getState().jump]).toEqual([[path], undefined])
})
