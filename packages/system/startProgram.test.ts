import { text } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import { tempFolder } from './testing/tempFolder.ts'

test.skipIf(process.platform === 'win32')(
  'on Windows a batch file gets its arguments, and cmd nothing to carry out or fill in',
  async () => {
    vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
    vi.stubEnv('comspec', '/bin/echo')
    const { startProgram } = await import('./startProgram.ts')
    const child = startProgram('./tool.cmd', ['"&calc', '%PATH%'], {
      cwd: tempFolder({ 'tool.cmd': '' }),
      stdio: 'pipe',
    })
    const line = await text(child.stdout)
    expect(line).toContain('tool.cmd" """&calc" "%%cd:~,%PATH%%cd:~,%"')
  },
)
