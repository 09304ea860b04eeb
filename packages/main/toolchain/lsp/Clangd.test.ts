import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isAlive } from '@larkspan/system/processes.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import { Clangd } from './Clangd.ts'
import { frame } from './framing.ts'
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

test.skipIf(process.platform === 'win32')(
  'it is known to be indexing until clangd says that it ends',
  async () => {
    const [begin, end] = ['begin', 'end'].map((kind) =>
      frame(JSON.stringify({ method: '$/progress', params: { value: { kind } } })),
    )
    const script = 'cat begin\nuntil [ -e go ]; do sleep 0.02; done\ncat end\nsleep 300\n'
    const folder = tempFolder({ begin: begin!, end: end!, clangd: `#!/bin/sh\n${script}` })
    chmodSync(join(folder, 'clangd'), 0o755)
    const clangd = new Clangd(
      join(folder, 'clangd'),
      { folder, projectDir: folder } as ProjectDatabase,
      () => {},
    )
    onTestFinished(() => clangd.stop())
    await expect.poll(() => clangd.isIndexing).toBe(true)
    writeFileSync(join(folder, 'go'), '')
    await expect.poll(() => clangd.isIndexing).toBe(false)
  },
)
