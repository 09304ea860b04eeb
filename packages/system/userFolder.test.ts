import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { userFolder } from './userFolder.ts'
import { registryText } from './windows.ts'

vi.mock('./windows.ts', () => ({ registryText: vi.fn() }))

test('Windows names the folders, with variables in them', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  vi.stubEnv('USERPROFILE', 'C:\\Users\\Jörg')
  vi.mocked(registryText).mockImplementation((_root, _key, name) =>
    name === 'Personal' ? '%USERPROFILE%\\OneDrive\\Dokumente' : '',
  )
  expect(userFolder('Documents')).toBe('C:\\Users\\Jörg\\OneDrive\\Dokumente')
  expect(userFolder('Downloads')).toBe(join(homedir(), 'Downloads'))
})
