import { expect, test } from 'vitest'
import { hookRowOf, hooksOf } from './hookRows.ts'

test('whatever was stored is saved again in a sound form', () => {
  const stored = [
    {
      name: 'log',
      event: 'PostToolUse',
      command: 'node',
      args: ['a.js', '-v'],
      enabled: false,
      failMode: 'block',
      matchTools: ['x'],
    },
    { event: 'Later', command: ' guard ', args: ' a, ,b ', failMode: 1, matchTools: 'x，y' },
    { name: 'no command', command: ' ' },
    null,
  ]
  expect(hooksOf(stored.map(hookRowOf))).toEqual([
    stored[0],
    {
      name: 'guard',
      event: 'PreToolUse',
      command: 'guard',
      args: ['a', 'b'],
      enabled: true,
      failMode: 'allow',
      matchTools: ['x', 'y'],
    },
  ])
})
