import { existsSync, utimesSync } from 'node:fs'
import { dirname } from 'node:path'
import { removeOrphans } from '@larkspan/system/tempFolders.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { withTempFile } from './withTempFile.ts'

test('the next start removes what a killed commit has left of its message', async () => {
  vi.stubEnv('TMPDIR', tempFolder())
  await withTempFile('message.txt', 'Blink faster', async (path) => {
    utimesSync(dirname(path), 1, 1)
    await removeOrphans('other')
    expect(existsSync(path)).toBe(false)
  })
})
