import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from './testing/tempFolder.ts'
import { writeStoredFile } from './writeStoredFile.ts'

test('a stored file is written although a scanner holds the new one for a moment', () => {
  const move = fs.renameSync
  let refusals = 3
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  vi.spyOn(fs, 'renameSync').mockImplementation((source, target) => {
    if (refusals-- > 0) throw Object.assign(new Error('EPERM: operation not permitted'), { code: 'EPERM' })
    move(source, target)
  })
  syncBuiltinESMExports()
  onTestFinished(() => {
    vi.restoreAllMocks()
    syncBuiltinESMExports()
  })
  const path = join(tempFolder({ 'chat.json': 'old' }), 'chat.json')
  writeStoredFile(path, 'new')
  expect(fs.readFileSync(path, 'utf8')).toBe('new')
})
