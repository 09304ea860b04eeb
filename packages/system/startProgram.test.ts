import { once } from 'node:events'
import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import { tempFolder } from './testing/tempFolder.ts'

test.skipIf(process.platform === 'win32')(
  'on Windows a mere name is no program of the folder where it runs',
  async () => {
    vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
    vi.stubEnv('comspec', '/bin/echo')
    const { startProgram } = await import('./startProgram.ts')
    const [cwd, usual] = [tempFolder({ 'tool.cmd': '' }), tempFolder({ 'tool.cmd': '' })]
    chmodSync(join(usual, 'tool.cmd'), 0o755)
    const child = startProgram('tool', [], { cwd, env: { Path: usual }, stdio: 'pipe' })
    expect(await text(child.stdout)).toContain(join(usual, 'tool.cmd'))
    const [error] = await once(startProgram('tool', [], { cwd, env: { Path: '' } }), 'error')
    expect(error.code).toBe('ENOENT')
  },
)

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
