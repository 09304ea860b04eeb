import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRunnable } from '@larkspan/system/findProgram.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findClangd } from './findClangd.ts'

test.runIf(isRunnable('/usr/bin/clangd'))(
  "a Mac's own clangd counts only with Apple's developer tools",
  () => {
    const folder = tempFolder()
    vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
    vi.stubEnv('APPDATA', folder)
    vi.stubEnv('PATH', `${folder}:/usr/bin`)
    onTestFinished(() => void vi.restoreAllMocks().unstubAllEnvs())
    const found = [2, 0].map((code) => {
      writeFileSync(join(folder, 'xcode-select'), `#!/bin/sh\nexit ${code}\n`, { mode: 0o755 })
      return findClangd()
    })
    expect(found).toEqual([undefined, '/usr/bin/clangd'])
  },
)
