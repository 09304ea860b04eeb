import { readFileSync } from 'node:fs'
import type { CliBlock } from '@larkspan/core/types/plugin.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { placeholderValues } from '../plugins/placeholderValues.ts'
import { type CliContext, runCliSteps } from './cliDriver.ts'
import { describeCliRun } from './describeCliRun.ts'

vi.mock('../../base/settings/store.ts', () => ({
  getLanguage: () => 'zh-CN',
  getAllExtra: () => ({ 'espIdf.path': '/idf', apiKey: 'secret' }),
  getExtra: () => ({ demo: { sdk: { path: '/sdk' } } }),
}))
afterEach(() => vi.unstubAllEnvs())

const ARGS = {
  code: 'f"{x}"; rm -rf $HOME',
  empty: '',
  fqbn: 'a:b:c',
  'settings.sdk.path': '/forged',
  nodeBin: '/forged',
}
const sh = (script: string) => ({ command: ['sh', '-c', script] })

async function answerOf(block: CliBlock, context: Partial<CliContext> = {}): Promise<string> {
  const workspacePath = tempFolder({ 'sub/here.txt': '' })
  const values = placeholderValues('demo', ARGS, {
    workspacePath,
    projectPath: '/work/blink',
    fqbn: 'x:y:z',
    port: '',
  })
  const run = await runCliSteps(block, {
    workspacePath,
    values,
    signal: new AbortController().signal,
    ...context,
  })
  return describeCliRun(run, block, 'demo')
}

const cases: [what: string, block: CliBlock, answer: string | RegExp][] = [
  [
    'values of the call, the scope and the settings',
    { command: ['echo', '{board}', '{project}', '{settings.sdk.path}', '{config.espIdf.path}', '{"a":1}'] },
    'OK (exit 0):\na:b:c blink /sdk /idf {"a":1}',
  ],
  [
    'a value is one argument, and its braces are text',
    { command: ['echo', '{code}'] },
    `OK (exit 0):\n${ARGS.code}`,
  ],
  [
    'no port',
    { command: ['echo', '-p{defaultPort}'] },
    'Error: 命令占位符未解析: -p{defaultPort}（请先在设备面板选择串口）',
  ],
  ['an argument cannot choose the program', { command: ['echo', '{nodeBin}'] }, 'OK (exit 0):\nnode'],
  ['a number in a manifest', { command: JSON.parse('["echo", 115200]') }, 'OK (exit 0):\n115200'],
  ['an empty argument', { command: ['echo', '{empty}'] }, /^Error: 命令占位符未解析/],
  ['a setting that is not for plugins', { command: ['echo', '{config.apiKey}'] }, /^Error: 命令占位符未解析/],
  ['a folder without a value', { command: ['ls'], cwd: '{nowhere}' }, /^Error: cli.cwd 占位符未解析/],
  [
    'folder and environment',
    { ...sh('ls; echo $B'), cwd: 'sub', env: { B: '{fqbn}' } },
    'OK (exit 0):\nhere.txt\na:b:c',
  ],
  [
    'an exit code that counts as success',
    { ...sh('exit 1'), successCodes: [0, 1] },
    'OK (exit 1):\n(无输出)',
  ],
  ['a crash', { ...sh('kill -9 $$'), successCodes: [0] }, 'FAILED (exit ?):\n(无输出)'],
  [
    'steps stop at a failure',
    { steps: [sh('echo a'), sh('echo b >&2; exit 2'), sh('echo c')] },
    'FAILED (exit 2):\na\nb',
  ],
  [
    'a time limit',
    { steps: [sh('echo a'), { ...sh('sleep 60'), timeoutMs: 50 }] },
    'Error: 命令超时（50ms），已终止',
  ],
  ['no such program', { command: ['no-such-program'] }, /^Error: 命令执行失败/],
  ['no such detached program', { command: ['no-such-program'], detached: true }, /^Error: 命令启动失败/],
  [
    'JSON beside a warning',
    { ...sh(`echo '{"a":{"b":3}}'; echo careful >&2`), parse: { type: 'json', pick: 'a.b' } },
    'OK (exit 0):\n3',
  ],
  [
    'a field that is not there',
    { ...sh('echo [1]'), parse: { type: 'json', pick: 'a.b' } },
    'OK (exit 0):\n(字段 a.b 不存在)',
  ],
  ['text that is no JSON', { ...sh('echo plain'), parse: 'json' }, 'OK (exit 0):\nplain'],
  [
    'the first lines',
    { ...sh('seq 5'), parse: { type: 'lines', limit: 2 } },
    'OK (exit 0):\n1\n2\n... (共 5 行，已截断)',
  ],
]
for (const [what, block, answer] of cases) {
  test(what, async () =>
    expect(await answerOf(block)).toEqual(
      typeof answer === 'string' ? answer : expect.stringMatching(answer),
    ),
  )
}

test('long output is cut, and kept whole in a file', async () => {
  vi.stubEnv('APPDATA', tempFolder())
  const answer = await answerOf(sh('printf %010000d 0'))
  const [, path = ''] = /^OK \(exit 0\):\n0{4000}\n.*已保存至 (.+)，/.exec(answer) ?? []
  expect(readFileSync(path, 'utf8')).toHaveLength(10_000)
})

test('lines are streamed as they come, and a cancel ends the run', async () => {
  const cancel = new AbortController()
  let streamed = ''
  function onStream(lines: string) {
    streamed += lines
    if (streamed.endsWith('b\n')) cancel.abort()
  }
  const answer = await answerOf(sh("printf 'a\\r\\nb\\n'; sleep 60"), { signal: cancel.signal, onStream })
  expect([answer, streamed]).toEqual(['(命令已被用户取消)', 'a\nb\n'])
})
