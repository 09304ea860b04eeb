import { expect, test } from 'vitest'
import { formatAskUserResult, validateAskUserPayload } from './askUser.ts'

const options = [{ label: 'Uno' }, { label: 'Nano' }]
const good = { question: 'Which board?', options }

test.each<[questions: unknown, detail: string]>([
  [undefined, '缺少 questions（1-4 个问题）'],
  [Array(5).fill(good), 'questions 数量应为 1-4 个（当前 5 个）'],
  [[good, null], '第 2 个问题不是对象'],
  [[{ question: 7, options }], '第 1 个问题缺少 question 文本'],
  [[{ question: '?'.repeat(201), options }], '第 1 个问题文本超过 200 字'],
  [[{ ...good, options: options.slice(1) }], '第 1 个问题需要至少 2 个选项（当前 1 个）'],
  [[{ ...good, options: ['Uno', 'Nano'] }], '第 1 个问题的选项不是对象'],
  [[{ ...good, options: [...options, { label: ' ' }] }], '第 1 个问题存在空选项 label'],
  [
    [{ ...good, options: [...options, { label: 'a', description: 'x'.repeat(121) }] }],
    '第 1 个问题选项描述超过 120 字',
  ],
])('bad questions are refused (%#)', (questions, detail) => {
  const error = `Error: 工具 ask_user 参数无效：${detail}。请修正后重试。`
  expect(validateAskUserPayload({ questions })).toEqual({ ok: false, error })
})

test('only the known members of a question survive, trimmed and cut', () => {
  const asked = {
    question: ' Which board? ',
    header: 'A rather long header',
    multiSelect: 'true',
    options: [{ label: ' Uno', description: ' ', price: 20 }, { label: 'Nano' }],
  }
  const payload = { questions: [{ ...good, header: 'A rather lon' }] }
  expect(validateAskUserPayload({ questions: [asked] })).toStrictEqual({ ok: true, payload })
})

test('answers keep the numbers of their questions', () => {
  const answers = [{ selected: ['Uno', 'Nano'], other: ' Mega ' }, null, { selected: [], other: ' ' }]
  expect(formatAskUserResult({ answers }, [{ ...good, header: 'Board' }, good, good])).toBe(
    'Q1. Board：Which board? → Uno、Nano、用户自定义: "Mega"\nQ3. Which board? → （未选择）',
  )
  expect(formatAskUserResult({ answers: null }, [good])).toMatch(/^用户取消了本次提问/)
})

test('neither long questions nor long answers are cut', () => {
  const questions = Array(4).fill({ question: '?'.repeat(200), options })
  const text = formatAskUserResult({ answers: Array(4).fill({ other: 'x'.repeat(2000) }) }, questions)
  expect(text.match(/\?{200} → .*x{2000}/g)).toHaveLength(4)
})
