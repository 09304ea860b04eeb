/*
 * Runs the Windows branch of getListeningPid on other systems, with a shell script standing in for
 * netstat.
 */
import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { getListeningPid } from './ports.ts'

test.skipIf(process.platform === 'win32')('a German Windows tells who listens on a port', async () => {
  const netstat = `#!/bin/sh
echo '  TCP    127.0.0.1:50051        127.0.0.1:61234        HERGESTELLT     7'
echo '  TCP    127.0.0.1:50051        0.0.0.0:0              ABHÖREN         42'`
  const folder = tempFolder({ netstat })
  chmodSync(join(folder, 'netstat'), 0o755)
  vi.stubEnv('PATH', folder)
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
  })
  expect(await getListeningPid(50051)).toBe(42)
})
