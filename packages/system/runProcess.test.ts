import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isAlive } from './processes.ts'
import { runProcess } from './runProcess.ts'
import { tempFolder } from './testing/tempFolder.ts'

test('a program gets its input and answers with its output and exit code', async () => {
  expect(await runProcess('sh', ['-c', 'cat; echo oops >&2; exit 3'], { input: 'hello' })).toEqual({
    ok: true,
    code: 3,
    stdout: 'hello',
    stderr: 'oops\n',
  })
})

test('a time limit ends the program and what it started', async () => {
  const pidFile = join(tempFolder(), 'pid')
  const run = await runProcess('sh', ['-c', `sleep 60 & echo $! > ${pidFile}; wait`], { timeoutMs: 1_000 })
  expect(run.ok).toBe(false)
  await expect.poll(() => isAlive(Number(readFileSync(pidFile, 'utf8')))).toBe(false)
})

test('a program that is not there is a result, not an exception', async () => {
  const run = await runProcess('no-such-program', [])
  expect(run).toMatchObject({ ok: false, error: expect.stringMatching(/no-such-program.*搜索路径/) })
  const elsewhere = await runProcess('true', [], { cwd: '/no/folder' })
  expect(elsewhere).toMatchObject({ ok: false, error: expect.stringContaining('/no/folder') })
})

test('a program that never stops printing is ended at the output limit', async () => {
  expect(await runProcess('yes', [], { maxOutputBytes: 100_000 })).toMatchObject({ reason: 'tooMuchOutput' })
})
