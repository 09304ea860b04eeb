import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ToolHookConfig } from '@larkspan/core/types/hooks.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  type PreToolUseOutcome,
  runPostToolUseHooks,
  runPreToolUseHooks,
  setHooksConfigSource,
} from './toolHooks.ts'

function hook(code: string, more?: Partial<ToolHookConfig>): ToolHookConfig {
  const args = ['-e', `const input = () => JSON.parse(fs.readFileSync(0, 'utf8')); ${code}`]
  return {
    name: 'guard',
    event: 'PreToolUse',
    command: ` ${process.execPath} `,
    args,
    timeoutMs: 25_000,
    ...more,
  }
}
const print = (value: string) => `console.log(JSON.stringify(${value}));`
const REJECT = print('{ action: "reject" }')
const HANG = 'setInterval(() => {}, 1000)'

const args = { command: 'echo 灯; $(rm x)', cwd: '.' }
const unchanged = { allow: true, args } as const
const blocked = { allow: false, reason: '钩子 guard 执行失败（failMode=block）' } as const

beforeEach(() => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  return () => warn.mockRestore()
})

test.each<[what: string, setting: unknown, PreToolUseOutcome]>([
  ['a setting that is no list', 'yes', { allow: true }],
  [
    'hooks that do not apply',
    [
      null,
      hook(REJECT, { enabled: false }),
      hook(REJECT, { matchTools: ['Terminal'] }),
      hook(REJECT, { command: ' ' }),
    ],
    { allow: true },
  ],
  [
    'silence, and JSON that is no record',
    [hook('', { failMode: 'block' }), hook(print('null'), { failMode: 'block' })],
    unchanged,
  ],
  [
    'two rewrites',
    [
      hook(print('{ args: { command: input().args.command + "!" } }')),
      hook(print('{ args: { saw: input().args.command } }')),
    ],
    { allow: true, args: { command: `${args.command}!`, saw: `${args.command}!`, cwd: '.' } },
  ],
  ['a refusal', [hook(REJECT, { matchTools: ['terminal'] })], { allow: false, reason: '被钩子 guard 拒绝' }],
  [
    'a refusal with an exit code',
    [hook(`${print('{ action: "reject", reason: "不行" }')} process.exitCode = 2`)],
    { allow: false, reason: '不行' },
  ],
  [
    'every kind of failure',
    [
      hook('process.exit(2)'),
      hook('', { command: '/no/such' }),
      hook('', { command: 'a\0' }),
      hook(HANG, { timeoutMs: 50 }),
    ],
    unchanged,
  ],
  ['a blocking hook that prints no JSON', [hook('console.log("ok")', { failMode: 'block' })], blocked],
  ['a blocking hook that takes too long', [hook(HANG, { failMode: 'block', timeoutMs: 50 })], blocked],
])('before a call: %s', async (_what, setting, outcome) => {
  setHooksConfigSource(() => setting)
  expect(await runPreToolUseHooks('terminal', args)).toEqual(outcome)
})

test('Stop kills a running hook and lets nothing through', async () => {
  const pidFile = join(tempFolder(), 'pid')
  setHooksConfigSource(() => [
    hook(`fs.writeFileSync(${JSON.stringify(pidFile)}, String(process.pid)); ${HANG}`, {
      timeoutMs: 600_000,
    }),
  ])
  const pid = () => (existsSync(pidFile) ? Number(readFileSync(pidFile, 'utf8')) : 0)
  expect(await runPreToolUseHooks('terminal', args, () => pid() > 0)).toEqual({
    allow: false,
    reason: '已停止。',
  })
  await vi.waitFor(() => expect(() => process.kill(pid(), 0)).toThrow(), 10_000)
})

test('after a call, hooks get its result, even when one before them fails without reading it', async () => {
  const seenFile = join(tempFolder(), 'seen')
  const result = '灯'.repeat(300_000)
  const codes = ['process.exit(1)', `fs.writeFileSync(${JSON.stringify(seenFile)}, JSON.stringify(input()))`]
  setHooksConfigSource(() => codes.map((code) => hook(code, { event: 'PostToolUse', failMode: 'block' })))
  await runPostToolUseHooks('terminal', args, { text: result, failed: true })
  expect(JSON.parse(readFileSync(seenFile, 'utf8'))).toEqual({
    ...{ tool: 'terminal', args, result },
    failed: true,
  })
})
