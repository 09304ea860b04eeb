import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { setWorkspacePath } from '../../base/settings/store.ts'
import { saveAsProject } from './copyProject.ts'
import { renameFile } from './fileOperations.ts'
import { isInSharedFolder } from './sharedFolders.ts'

function workspaceWith(files: Record<string, string>) {
  const home = tempFolder(files)
  vi.stubEnv('APPDATA', home)
  setWorkspacePath(join(home, 'work'))
  return (path: string) => join(home, 'work', path)
}

test.each<[file: string, project: string, isShared: boolean]>([
  ['hardware/platform.txt', 'hardware', true],
  ['Node_Modules/.bin/tool', '', true],
  ['libraries/Servo/src/Servo.h', 'Blink', true],
  ['libraries/Servo/src/Servo.h', 'libraries', true],
  ['libraries/Servo/src/Servo.h', 'libraries/Servo/examples/Sweep', false],
  ['Blink/hardware/case.scad', 'Blink', false],
])('%s, written from %j, is for other programs: %j', (file, project, isShared) => {
  const at = workspaceWith({ 'work/': '' })
  expect(isInSharedFolder(at(file), at(project))).toBe(isShared)
})

test('a project becomes such a folder neither by a copy nor by a new name', async () => {
  const at = workspaceWith({ 'work/Blink/Blink.ino': '' })
  await expect(saveAsProject(at('Blink'), at('libraries'))).rejects.toThrow('libraries')
  expect(() => renameFile(at(''), 'Blink', 'hardware')).toThrow('hardware')
})
