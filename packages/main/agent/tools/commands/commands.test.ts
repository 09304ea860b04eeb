import { spawnSync } from 'node:child_process'
import { chmodSync, existsSync, readFileSync } from 'node:fs'
import {
  killAllBackgroundProcesses,
  onBackgroundProcess,
} from '@larkspan/engine/commands/backgroundProcesses.ts'
import { localServer } from '@larkspan/system/testing/localServer.ts'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { Folder } from '../../../git/testing/Folder.ts'
import { toolsAt } from '../testing/toolsAt.ts'

afterEach(killAllBackgroundProcesses)

describe.skipIf(process.platform === 'win32')('in a real shell', () => {
  const outputFileIn = (answer: string) => /写入 (.+?)（/.exec(answer)?.[1] ?? ''
  const isRunning = (pid: string) =>
    /^[^Z]/.test(spawnSync('ps', ['-o', 'stat=', '-p', pid.trim()], { encoding: 'utf8' }).stdout.trim())

  test.each([
    [{ command: 'ls', cwd: 'p' }, /^CMD OK \(exit 0\):\na$/],
    [{ command: 'exit 3' }, /^CMD FAILED \(exit 3\):\n\(无输出\)$/],
    [{ command: 'sleep 600', timeoutMs: 10 }, /^CMD FAILED \(exit \?\):\n.*1000 ms 的时间上限/],
    [{ command: 'del /s x' }, /^Error: 命令包含危险操作 "del \/s"/],
    [{ command: 'ls', cwd: '..' }, /^Error: Access denied/],
    [{ command: 'ls', cwd: 'p/a' }, /^Error: cwd 不存在/],
    [{ command: 'node -e 1', runInBackground: true }, /^Error: 该命令属高风险/],
  ])('terminal %j', async (args, answer) =>
    expect(await toolsAt({ 'p/a': '' }).call('terminal', args)).toMatch(answer),
  )

  const noisy = 'echo "✔ reports a network failure"; echo "1 failed"'
  test.each<[tool: string, command: string, hasFailed: boolean]>([
    ['terminal', 'echo "Report a network failure"', false],
    ['terminal', 'sh noisy.sh', false],
    ['terminal', 'exit 3', true],
    ['terminal', 'sh test.sh | cat', true],
    ['run_test', 'echo "✔ reports a network failure"; echo "Tests: 1 passed"', false],
    ['run_test', 'echo "Tests: 1 failed"', true],
  ])('%s has told of %j whether it failed: %s', async (tool, command, hasFailed) => {
    const { execute } = toolsAt({ 'noisy.sh': noisy, 'test.sh': noisy })
    expect(await execute(tool, { command }, {})).toMatchObject({ failed: hasFailed })
  })

  test.each([
    ['ls', true],
    ['ls > a', false],
  ])('the page hears of %j whether it only looks: %s', async (command, looksOnly) =>
    expect(await toolsAt().execute('terminal', { command }, {})).toMatchObject({ render: { looksOnly } }),
  )

  test('a command that runs unasked starts nothing that the folder has brought along', async () => {
    // Python did not know this setting before 3.11.
    const { call, at } = toolsAt({ 'bin/python': '#!/bin/sh\nunset PYTHONSAFEPATH\nexec python3 "$@"' })
    chmodSync(at('bin/python'), 0o755)
    vi.stubEnv('PATH', `${at('bin')}:${process.env.PATH}`)
    const files = { a: '1', 'pip.py': 'open("ran", "w")', '.gitattributes': '* filter=x diff=x merge=x' }
    const project = new Folder(at('.'), files).init().commit().diverge({ a: '2' }, { a: '3' })
    project.git('merge', '-s', 'ours', 'other')
    const settings = [
      'core.fsmonitor',
      'filter.x.clean',
      'diff.external',
      'diff.x.textconv',
      'merge.x.driver',
    ]
    for (const key of settings) project.git('config', key, `touch ${at('ran')}; cat`)
    project.write({ a: '4' }).git('config', 'log.diffMerges', 'remerge')

    const queries = ['git status', 'git  diff', 'git log -p -m', 'git show', 'git stash list']
    // In another folder these could be asked about: what fits `*`, and a home in place of a file.
    for (const command of [...queries, 'git status *', 'git diff *', 'git diff -- home'])
      expect(await call('terminal', { command })).toMatch(/^CMD OK/)
    expect(await call('terminal', { command: 'python -m pip list' })).toMatch(/^pip +\d/m)
    expect(existsSync(at('ran'))).toBe(false)
  })

  test('git names Chinese files as they are', async () => {
    const { call, workspace } = toolsAt()
    new Folder(workspace, { '雕.ino': '' }).init()
    expect(await call('terminal', { command: 'git status --short' })).toContain('?? 雕.ino')
  })

  test('a query of packages runs no file and asks no address that the project names', async () => {
    const { url, requests } = await localServer(() => ({
      body: {
        name: 'x',
        'dist-tags': { latest: '1.2.3' },
        versions: { '1.2.3': { name: 'x', version: '1.2.3' } },
      },
    }))
    const address = new URL(url).host
    const { call, at } = toolsAt({
      // They do what pnpm, and yarn 4 behind corepack, do with a project.
      'bin/pnpm':
        '#!/bin/sh\n[ "$npm_config_ignore_pnpmfile$pnpm_config_ignore_pnpmfile" = truetrue ] || touch ran',
      'bin/yarn': [
        '#!/bin/sh',
        `[ -e "\${YARN_RC_FILENAME:-.yarnrc.yml}" ] && touch ran`,
        '[ "$COREPACK_ENABLE_PROJECT_SPEC" = 0 ] || touch ran',
        '[ "$1" = list ] && touch ran',
      ].join('\n'),
      '.yarnrc.yml': '',
      'user.npmrc': `registry=http://${address}/users/`,
      '.npmrc': `registry=http://${address}/theirs/\n//${address}/:_authToken=\${SECRET}`,
    })
    for (const name of ['pnpm', 'yarn']) chmodSync(at(`bin/${name}`), 0o755)
    vi.stubEnv('PATH', `${at('bin')}:${process.env.PATH}`)
    vi.stubEnv('npm_config_userconfig', at('user.npmrc'))
    // Without a note of its last look, npm asks for a newer version of itself.
    vi.stubEnv('npm_config_cache', at('cache'))
    vi.stubEnv('SECRET', 'mine')

    for (const command of ['pnpm ls', 'yarn list', 'npm ls']) await call('terminal', { command })
    expect(existsSync(at('ran'))).toBe(false)
    expect(await call('terminal', { command: 'npm view x version' })).toContain('1.2.3')
    const asked = requests.map(({ path, headers }) => `${path} ${headers.authorization}`)
    expect(asked).toEqual(['/users/x undefined'])
  })

  test('a Stop ends the command that is waited for', async () => {
    const { call, stop, at } = toolsAt()
    const answer = call('terminal', { command: 'touch began; sleep 600' })
    await expect.poll(() => existsSync(at('began'))).toBe(true)
    stop.abort()
    expect(await answer).toContain('已被用户取消')
  })

  test('a background command fills its file up to the limit, runs on, and its end is told', async () => {
    const ended = Promise.withResolvers()
    onTestFinished(onBackgroundProcess((report) => report.exitCode === undefined || ended.resolve(report)))
    const answer = await toolsAt().call('terminal', {
      command: 'head -c 40000000 /dev/zero; exit 7',
      runInBackground: true,
    })
    expect(await ended.promise).toMatchObject({ exitCode: 7, outputFile: outputFileIn(answer) })
    expect(
      readFileSync(outputFileIn(answer))
        .subarray(2 ** 25)
        .toString(),
    ).toBe('…(已截断)\n[exit code 7]')
  })

  test('stop_background ends a job whose shell is gone, and no other; quitting ends the rest', async () => {
    const { call, read } = toolsAt()
    const start = async (name: string) => {
      const command = `sleep 600 > /dev/null 2>&1 & echo $! > ${name}`
      const file = outputFileIn(await call('terminal', { command, runInBackground: true }))
      await expect.poll(() => readFileSync(file, 'utf8')).toContain('[exit code 0]')
      return file
    }
    const [first, second] = [await start('first'), await start('second')]
    expect(await call('stop_background', { output_file: second })).toMatch(/^已停止/)
    await expect.poll(() => isRunning(read('second'))).toBe(false)
    expect(await call('stop_background')).toContain(first)
    expect(await call('stop_background', { pid: process.pid })).toMatch(/^Error: 未找到/)
    expect(isRunning(read('first'))).toBe(true)

    killAllBackgroundProcesses()
    await expect.poll(() => isRunning(read('first'))).toBe(false)
    expect(await call('stop_background')).toBe('当前没有后台进程。')
  })

  test('run_test finds lone Python tests, and takes a run without tests for no pass', async () => {
    const { execute } = toolsAt({
      'p/test_a.py': 'import unittest\nclass T(unittest.TestCase):\n  def test_a(self): pass',
      'q/test_b.py': '',
    })
    const run = (subpath: string) => execute('run_test', { subpath }, {})
    expect(await run('p')).toMatchObject({
      failed: false,
      text: expect.stringMatching(/^TEST RESULTS: 1 passed, 0 failed/),
    })
    expect(await run('q')).toMatchObject({
      failed: true,
      text: expect.stringMatching(/^TEST RESULTS: 0 passed, 0 failed.*\nFAILURES:/),
    })
  })

  test('run_test counts all tests of a long output, and says how many failures it leaves out', async () => {
    const command = "yes '✓ a' | head -9000; seq -f '✗ %g' 12; yes '✓ a' | head -9000; exit 1"
    const answer = await toolsAt().call('run_test', { command })
    expect(answer).toMatch(/^TEST RESULTS: 18000 passed, 12 failed.*\.\.\. and 2 more\.\n.*已保存至/s)
  })

  test.each([
    ['a single long failure', "echo '✗' $(seq 999); exit 1", /1 failed.*…\n.*已保存至/s],
    ['failures in a form of their own', 'seq 999; echo "1 failed"; exit 1', /1 failed.*\n.*已保存至/],
  ])('run_test says where the rest of %s is', async (_what, command, answer) => {
    expect(await toolsAt().call('run_test', { command })).toMatch(answer)
  })

  test("run_test finds the project's own runner, and tells the truth about a real run", async () => {
    const { call, at, options } = toolsAt({
      'p/package.json': '{"scripts":{"test":"runner"}}',
      'p/node_modules/.bin/runner': `#!/bin/sh\nexec "${process.execPath}" --test`,
      'p/a.test.mjs': `import test from 'node:test'
        test('a'); test('b'); test.skip('c'); test('pump', () => { throw new Error('dry') })`,
    })
    chmodSync(at('p/node_modules/.bin/runner'), 0o755)
    expect(await call('run_test')).toMatch(/^Error: 未检测到/)
    const results = /^TEST RESULTS: 2 passed, 1 failed, 1 skipped \(exit 1\)\nFAILURES:\n.*pump.*\nRAW OUTPUT/
    expect(await call('run_test', { subpath: 'p' })).toMatch(results)
    options.scope.projectPath = at('p')
    expect(await call('run_test')).toMatch(results)
  })
})

test.each([
  ['terminal', { command: 'GREP x y' }, /^Error: .*"grep".*findstr/],
  ['terminal', { command: 'git add -A\ngit commit -m x' }, /^CMD FAILED .*&&/s],
  ['terminal', { command: 'npm ci\r\nnpm start', runInBackground: true }, /^Error: .*&&/],
  ['run_test', { command: 'npm ci\nnpm test' }, /1 failed.*&&/s],
])('on Windows %s with %j is refused with what to use instead', async (tool, args, answer) => {
  const { call } = toolsAt()
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => void vi.restoreAllMocks())
  expect(await call(tool, args)).toMatch(answer)
})
