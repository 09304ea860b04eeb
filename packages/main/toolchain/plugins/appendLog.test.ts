/*
 * Writes more than the size limit to a plugin's log in a fresh profile and checks which files and
 * lines remain.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { listNames } from '@larkspan/system/lookAround.ts'
import { expect, test } from 'vitest'
import { getUserDataPath } from '../../base/folders.ts'
import { appendLog } from './appendLog.ts'
import { freshProfile } from './testing/freshProfile.ts'

test('a full log starts afresh, and only its predecessor is kept', () => {
  freshProfile()
  const flood = 'x'.repeat(6 * 1024 * 1024)
  // The size is checked before each write. The second flood moves the first to `kit.log.old`,
  // `one` moves the second over it, and `two` is appended.
  for (const line of [flood, flood, 'one', 'two']) appendLog('kit', line)
  const folder = join(getUserDataPath(), 'backends')
  expect(listNames(folder).sort()).toEqual(['kit.log', 'kit.log.old'])
  expect(readFileSync(join(folder, 'kit.log'), 'utf8')).toMatch(/^\[\S+Z\] one\n\[\S+Z\] two\n$/)
})
