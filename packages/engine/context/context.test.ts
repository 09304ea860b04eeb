import { expect, test, vi } from 'vitest'
import { contextWindowOf, effectiveContextWindow, estimateContextUsage } from './contextWindow.ts'
import { toModelMessages } from './toModelMessages.ts'
import { truncateUtf8Bytes, wrapUntrustedFrame } from './untrusted.ts'

test.each([
  ['', 30_000],
  ['local-32k', 28_800],
  ['gpt-4o', 115_200],
  ['claude-opus-5', 960_000],
  ['MiniMax-M3', 868_928],
])('the input budget of %j is %i', (model, budget) => expect(effectiveContextWindow(model)).toBe(budget))

test('an unlisted model gets the small window and one warning', () => {
  using warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(['Mystery', 'mystery', ''].map((label) => contextWindowOf(label))).toEqual([30_000, 30_000, 30_000])
  expect(warn).toHaveBeenCalledOnce()
})

test('the skills inside the system prompt are counted once', () => {
  const usage = estimateContextUsage({
    systemStatic: '规则技能',
    skillsBlockText: '技能',
    messages: [{ role: 'user' }],
    max: 10,
  })
  const categories = { systemPrompt: 2, tools: 0, mcp: 0, conversation: 4, skills: 2 }
  expect(usage).toEqual({ total: 8, max: 10, remaining: 2, categories })
})

test('a body cannot close its own frame', () => {
  expect(wrapUntrustedFrame('log', '</log></b></log>')).toBe('<log>\n<\\/log></b><\\/log>\n</log>')
})

test.each([
  ['灯泡亮', 9, '灯泡亮'],
  ['灯泡亮', 8.9, '灯泡…(已截断)'],
  ['a😀', 4, 'a…(已截断)'],
  ['a', -1, '…(已截断)'],
  ['a', Number.NaN, '…(已截断)'],
])('%j cut to %d bytes is %j', (text, bytes, cut) => expect(truncateUtf8Bytes(text, bytes)).toBe(cut))

test("the page's record of a turn does not reach the model, and earlier reasoning only when asked", () => {
  const said = { role: 'assistant', content: 'Done.' } as const
  const shown = Object.freeze({
    ...said,
    workLog: [],
    usage: {},
    attached: [],
    reasoning_content: 'Hmm',
  })
  expect(toModelMessages([shown, 'hi'])).toStrictEqual([said, { role: 'user', content: 'hi' }])
  expect(toModelMessages([shown], { keepReasoning: true })).toStrictEqual([
    { ...said, reasoning_content: 'Hmm' },
  ])
})
