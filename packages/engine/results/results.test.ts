import { expect, test } from 'vitest'
import { normalizeToolResult } from './normalizeToolResult.ts'
import { classifyToolFailure } from './toolFailure.ts'

const invalid = { text: expect.stringMatching(/^Error: INVALID_TOOL_OUTPUT/) }
const image = { kind: 'image', path: '/a.png' }

test.each<[raw: unknown, normal: object]>([
  ['plain', { text: 'plain' }],
  [
    { text: 'a', render: image, addTools: [] },
    { text: 'a', render: image, addTools: [] },
  ],
  [{ text: 'a', render: { kind: 'image', path: '' } }, { text: 'a' }],
  [{ text: 'a', render: { kind: 'chart' }, addTools: 'x' }, { text: 'a' }],
  [{ text: 7 }, invalid],
  [undefined, invalid],
])('the result %j is normalised', (raw, normal) => {
  expect(normalizeToolResult(raw)).toStrictEqual(normal)
})

test.each([
  ['COMPILE FAILED: x', 'run_test', 'compile'],
  ['timed out', 'run_test', 'test'],
  ['3 passed, 1 failed', 'terminal', 'test'],
  ['No such file or directory: /usr/lib/x', 'terminal', 'env'],
  ['sh: avrdude: command not found', 'terminal', 'env'],
  ['No such file or directory: main.c', 'terminal', 'select'],
  ['Traceback (most recent call last)', 'terminal', 'runtime'],
  [`${' '.repeat(600)}Traceback`, 'terminal', 'unknown'],
])('%j from %s is a failure of class %s', (text, tool, failureClass) => {
  expect(classifyToolFailure(text, tool)).toBe(failureClass)
})
