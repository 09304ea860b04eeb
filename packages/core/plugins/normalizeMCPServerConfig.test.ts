import { expect, test } from 'vitest'
import { normalizeMCPServerConfig } from './normalizeMCPServerConfig.ts'

const DEFAULTS = { id: '', name: '', type: 'stdio', args: [], enabled: true, autoApprove: false }
const rule = { tool: 'read*', action: 'allow' }

const cases: [what: string, entry: unknown, differences: object][] = [
  ['what is no record', null, {}],
  ['an entry named after its command', { command: 'x', extra: 1 }, { name: 'x', command: 'x' }],
  ['a remote server', { type: 'http', url: ' https://a/b ' }, { type: 'http', url: 'https://a/b' }],
  ['an unknown type, which has no address', { type: 'ws', url: 'https://a/b' }, {}],
  ['flags that are texts', { enabled: 'no', autoApprove: 'yes' }, {}],
  ['flags', { enabled: false, autoApprove: true }, { enabled: false, autoApprove: true }],
  [
    'values that are no texts',
    { args: [1, true], env: { A: '1', B: 2 } },
    { args: ['1', 'true'], env: { A: '1' } },
  ],
  ['lists and records mixed up', { args: { a: 1 }, env: ['A'] }, {}],
  ['only invalid rules', { toolRules: [{ ...rule, action: 'block' }, { ...rule, tool: ' ' }, 'x'] }, {}],
  [
    'too many rules',
    { toolRules: [null, ...Array(250).fill({ tool: ' read* ', action: 'allow', note: '' })] },
    { toolRules: Array(200).fill(rule) },
  ],
]
test.each(cases)('%s', (_what, entry, differences) => {
  expect(normalizeMCPServerConfig(entry)).toEqual({ ...DEFAULTS, ...differences })
})

test.each([
  [{ type: 'sse', command: 'x' }, 'MCP 服务器 (未命名) 缺少 url（sse 类型必需）'],
  [{ type: 'http', name: 'b', url: 'not a url' }, 'MCP 服务器 b 的 url 非法: not a url'],
])('a remote server needs an address: %o', (entry, message) => {
  expect(() => normalizeMCPServerConfig(entry)).toThrow(message)
})
