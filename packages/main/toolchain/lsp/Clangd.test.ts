import { chmodSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isAlive } from '@larkspan/system/processes.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { Clangd } from './Clangd.ts'
import type { ProjectDatabase } from './ProjectDatabase.ts'

test.skipIf(process.platform === 'win32')('a clangd that a script has started ends with it', async () => {
  const folder = tempFolder({ clangd: '#!/bin/sh\nsleep 300 &\necho $! > started\nwait\n', started: '' })
  const script = join(folder, 'clangd')
  chmodSync(script, 0o755)
  const clangd = new Clangd(script, { folder, projectDir: folder } as ProjectDatabase, () => {})
  const started = () => Number(readFileSync(join(folder, 'started'), 'utf8'))
  await expect.poll(started).toBeGreaterThan(0)
  clangd.stop()
  await clangd.ended
  expect(isAlive(started())).toBe(false)
})
