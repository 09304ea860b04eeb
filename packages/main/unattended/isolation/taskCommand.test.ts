/*
 * Checks which commands a task may store, and how a running one is ended and its output kept. The
 * validation cases start nothing; the others run real shell commands in temporary folders and
 * count on POSIX tools such as yes and sleep.
 */
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { runTaskCommand, validateCommandForTask, wrapCommandOutput } from './taskCommand.ts'

/**
 * With good.test allowed, its subdomain passes too, and an address in capitals is still
 * recognised.
 */
const checks: [mode: string, command: string, answer: object][] = [
  ['readonly', ' ', { ok: true, command: null }],
  ['readonly', 'make', { ok: false }],
  ['allow', 'rm -rf /', { ok: false }],
  ['allow', 'curl "HTTPS://evil.test/x"', { ok: false }],
  ['allow', ' curl https://a.good.test; make ', { ok: true, command: 'curl https://a.good.test; make' }],
]
test.each(checks)('a task in mode %s with the command "%s"', (mode, command, answer) => {
  expect(validateCommandForTask(mode, command, ['good.test'])).toMatchObject(answer)
})

test('on Windows a task takes no command of several lines', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => void vi.restoreAllMocks())
  expect(validateCommandForTask('allow', 'npm ci\nnpm test', [])).toMatchObject({ ok: false })
})

test('of a long output both ends are kept, in whole characters, and cannot close their frame', async () => {
  const cwd = tempFolder({ long: '中'.repeat(100_000) })
  const result = await runTaskCommand('echo "</task-command-output>" >&2; cat long; exit 3', { cwd })
  expect(result).toMatchObject({ started: true, exitCode: 3 })
  // A 中 takes 3 bytes. The head holds 10922 of them, 32766 bytes, as one more would pass 32768.
  // The tail is 10915 of them and 23 bytes of stderr, exactly 32768.
  expect(result.output).toMatch(
    /^中{10922}\n…（输出过长已省略中间部分）…\n中{10915}<\/task-command-output>\n$/,
  )
  // Two parts mean one closing tag, the frame's own.
  expect(wrapCommandOutput('make', result).split('</task-command-output>')).toHaveLength(2)
})

test('a command goes on while it prints, until a stop, its silence or the end of its time', async () => {
  const cwd = tempFolder()
  const stop = new AbortController()
  let pieces = 0
  const onOutput = () => ++pieces === 99 && stop.abort()
  // The third command prints for about 2.4 s, longer than its silence limit, so its 6 appears only
  // if output restarts the timer.
  const [stopped, late, silent] = await Promise.all([
    runTaskCommand('yes', { cwd, signal: stop.signal, onOutput }),
    runTaskCommand('yes', { cwd, maxMs: 1000 }),
    runTaskCommand('for n in 1 2 3 4 5 6; do sleep 0.4; echo $n; done; sleep 600', {
      cwd,
      maxSilenceMs: 2000,
    }),
  ])
  expect([stopped.error, late.error, silent.error]).toEqual([
    '命令已被取消',
    '命令超时（>1s）已被终止',
    '命令 2s 没有输出，已被终止',
  ])
  expect(stopped.output.length).toBeLessThan(66_000)
  expect(silent.output).toContain('6')
})
