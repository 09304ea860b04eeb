import { fileToolMessages } from '@larkspan/core/i18n/texts/fileToolMessages.ts'
import { webTexts } from '@larkspan/core/i18n/texts/webTexts.ts'
import { expect, test } from 'vitest'
import { normalizeToolResult } from './normalizeToolResult.ts'
import { classifyToolFailure, mayPass } from './toolFailure.ts'

const invalid = { failed: true, text: expect.stringMatching(/^Error: INVALID_TOOL_OUTPUT/) }
const image = { kind: 'image', path: '/a.png' }

test.each<[raw: unknown, normal: object]>([
  ['plain', { text: 'plain', failed: false }],
  ['1 failed', { text: '1 failed', failed: true }],
  [
    { text: '1 failed', failed: false },
    { text: '1 failed', failed: false },
  ],
  [
    { text: 'a', failed: true, render: image, addTools: [] },
    { text: 'a', failed: true, render: image, addTools: [] },
  ],
  [
    { text: 'a', render: { kind: 'image', path: '' } },
    { text: 'a', failed: false },
  ],
  [
    { text: 'a', render: { kind: 'chart' }, addTools: 'x' },
    { text: 'a', failed: false },
  ],
  [{ text: 7 }, invalid],
  [undefined, invalid],
])('the result %j is normalised', (raw, normal) => {
  expect(normalizeToolResult(raw, 'run_test')).toStrictEqual(normal)
})

test.each([
  ['COMPILE FAILED: x', 'run_test', 'compile'],
  ['timed out', 'run_test', 'test'],
  ['3 passed, 1 failed', 'terminal', 'test'],
  ['No such file or directory: /usr/lib/x', 'terminal', 'env'],
  ['sh: avrdude: command not found', 'terminal', 'env'],
  ['No such file or directory: main.c', 'terminal', 'select'],
  ['Error: 插件市场未找到 a', 'plugin_install', 'select'],
  ...fileToolMessages['editFile.noMatch'].map((text) => [text, 'edit_file', 'unknown']),
  ['Traceback (most recent call last)', 'terminal', 'runtime'],
  [`${' '.repeat(600)}Traceback`, 'terminal', 'unknown'],
])('%j from %s is a failure of class %s', (text, tool, failureClass) => {
  expect(classifyToolFailure(text, tool)).toBe(failureClass)
})

test('what goes wrong on the web is tried again in both languages, or in neither', () => {
  const uneven = Object.values(webTexts).filter(([chinese, english]) => mayPass(chinese) !== mayPass(english))
  expect(uneven).toEqual([])
})

test.each([
  ['HTTP 429', true],
  ['Error: 503 Service Unavailable', true],
  ['/tmp/sketches/1F429C503A/sketch/Blink.ino.cpp:3: error', false],
])('%s may pass by itself: %s', (failure, expected) => expect(mayPass(failure)).toBe(expected))
