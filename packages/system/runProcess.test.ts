import { existsSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { runProcess } from './runProcess.ts'

test('a program gets its input and answers with its output and exit code', async () => {
  expect(await runProcess('sh', ['-c', 'cat; echo oops >&2; exit 3'], { input: 'hello' })).toEqual({
    ok: true,
    code: 3,
    stdout: 'hello',
    stderr: 'oops\n',
  })
})

test('a time limit ends the program and what it started', async () => {
  const late = join(mkdtempSync(join(tmpdir(), 'run-')), 'late')
  const run = await runProcess('sh', ['-c', `(sleep 0.5; touch ${late}) & wait`], { timeoutMs: 100 })
  expect(run.ok).toBe(false)
  await new Promise((done) => setTimeout(done, 700))
  expect(existsSync(late)).toBe(false)
})

test('a program that is not there is a result, not an exception', async () => {
  const run = await runProcess('no-such-program', [])
  expect(run).toMatchObject({ ok: false, error: expect.stringContaining('no-such-program') })
})

test('a program that never stops printing is ended at the output limit', async () => {
  expect(await runProcess('yes', [], { maxOutputBytes: 100_000 })).toMatchObject({ reason: 'tooMuchOutput' })
})
