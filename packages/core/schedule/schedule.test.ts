/*
 * Pins the schedule rules with fixed inputs: cron refusals and slots, jitter, backoff ladders,
 * file patterns and domain lists. Tables of rows feed one shared body per rule, so a further case
 * of the same kind is just another row. Start times and zones are passed in rather than taken from
 * the machine, so the results do not depend on when or where the tests run.
 */
import { expect, test } from 'vitest'
import { formatBackoffSteps, normalizeBackoffSteps, parseBackoffSteps } from './backoff.ts'
import { applyJitter, previewSlots } from './cronSlots.ts'
import { normalizeDomains } from './taskRules.ts'
import { matchTrigger } from './triggers.ts'
import { validateCron } from './validateCron.ts'

test.each([
  [' ', 'cron 表达式为空'],
  ['* * *', 'cron 需要 5 个字段（分 时 日 月 周），实际收到 3 个'],
  ['* * * * * *', '本方案只支持 5 字段（分 时 日 月 周），不支持秒字段'],
  ['*/0 * * * *', '分钟字段「*/0」的步长必须 ≥ 1'],
  ['*/ * * * *', '分钟字段「*/」的步长「(空)」不是正整数'],
  ['5-1 * * * *', '分钟字段「5-1」的区间起止颠倒（应写成小-大）'],
  ['0 24 * * *', '小时字段「24」的取值超出 0-23'],
  ['0 0 1,,2 * *', '日字段「1,,2」含空项'],
  ['0 0 * * mon-foo', '星期字段「mon-foo」含无法识别的取值'],
  ['0 0 31,30 2 *', '该日/月组合永远不会触发：月份 2 里不存在 30/31 日'],
])('cron "%s" is refused', (expression, error) => {
  expect(validateCron(expression, 'zh-CN')).toEqual({ ok: false, error })
})

const NEW_YORK = 'America/New_York'
test.each([
  ['a value with a step', '1/20 * * * *', 'UTC', '2026-01-01T00:01Z', '01-01T00:21 01-01T00:41 01-01T01:01'],
  ['7 is Sunday', '0 0 * * 1/3', 'UTC', '2026-01-01T00:00Z', '01-04T00:00 01-05T00:00 01-08T00:00'],
  ['names', '0 0 1 JAN,Mar *', 'UTC', '2026-01-01T00:00Z', '03-01T00:00 01-01T00:00'],
  ['a date or a weekday', '0 9 1 * 1', 'UTC', '2026-01-27T00:00Z', '02-01T09:00 02-02T09:00 02-09T09:00'],
  ['a leap day', '0 0 29 2 *', 'Asia/Shanghai', '2026-01-01T00:00Z', '02-28T16:00'],
  ['a time that spring skips', '30 2 * * *', NEW_YORK, '2026-03-08T05:00Z', '03-08T07:30 03-09T06:30'],
  ['a time that autumn repeats', '30 1 * * *', NEW_YORK, '2026-11-01T04:00Z', '11-01T05:30 11-02T06:30'],
  ['the repeated hour has no slots', '* * * * *', NEW_YORK, '2026-11-01T05:59Z', '11-01T07:00'],
  ['from inside the repeated hour', '*/10 * * * *', NEW_YORK, '2026-11-01T06:10Z', '11-01T07:00'],
])('slots: %s', (_, expression, zone, from, expected) => {
  // The row's expected list also sets how many slots are asked for; each is searched from the one
  // before.
  const slots = previewSlots(expression, zone, Date.parse(from), expected.split(' ').length)
  // Cuts to month, day, hour and minute in UTC. The year is lost: the leap day's 02-28T16:00 lies
  // in 2028 and is midnight of the 29th in Shanghai.
  expect(slots.map((slot) => new Date(slot).toISOString().slice(5, 16)).join(' ')).toBe(expected)
})

test('jitter stays within a tenth of the period, and within a minute', () => {
  const widest = (periodMs: number) =>
    Math.max(...Array.from({ length: 300 }, (_, n) => applyJitter(0, `st_${n}`, periodMs)))
  // The ceilings are 0, 6,000 and 60,000 ms, which in units of 6,000, rounded up, give 0, 1 and
  // 10. The 10 needs one of the 300 ids to land above 54,000 ms.
  expect([0, 60_000, 86_400_000].map((period) => Math.ceil(widest(period) / 6000))).toEqual([0, 1, 10])
})

test('a ladder that is asked for is clamped, a stored one is filtered', () => {
  // 0, -1 and NaN go, 5000 rises to 10 seconds, 9e7 (25 hours) falls to 24 hours, and the result
  // is sorted.
  expect(formatBackoffSteps(normalizeBackoffSteps([5000, 0, -1, Number.NaN, 9e7, 60_000]), 'zh-CN')).toBe(
    '10 秒 → 1 分钟 → 24 小时（之后保持最疏档）',
  )
  // Stored order and long steps are kept; only 5000 goes, being under 10 seconds.
  expect(parseBackoffSteps('[90000000, 5000, 60000]')).toEqual([9e7, 60_000])
  expect(parseBackoffSteps('{broken')).toEqual([60_000, 300_000, 900_000, 3_600_000])
})

test.each([
  ['src/', '/ws/src/a/b.c', 'src/a/b.c'],
  ['*.py', '/ws/tools/gen.py', 'tools/gen.py'],
  ['src/*.py', '/ws/src/a/b.py', undefined],
  ['x, y，./src/**/*.py', '/ws/src/b.py', 'src/b.py'],
  ['main.c', '/ws/domain.c', undefined],
  ['a(1).c', '\\WS\\a(1).c', 'a(1).c'],
  ['Src/', '/ws/src/a.c', undefined],
  ['', '/ws/any', 'any'],
  ['', '/ws2/elsewhere.py', undefined],
])('the pattern "%s" and a change of %s', (triggerSpec, path, matched) => {
  const task = { triggerKind: 'file_change', triggerSpec, workspacePath: '/ws' } as const
  // A row without a match expects undefined, which "&&" passes through.
  expect(matchTrigger(task, { kind: 'file_change', paths: [path] })).toEqual(
    matched && { kind: 'file_change', paths: [matched] },
  )
})

test('domains are found in what people paste', () => {
  const pasted = [' ..Example.COM', 'https://example.com:8443/docs//a', '*.example.org', '*', '']
  expect(normalizeDomains(pasted)).toEqual(['example.com', 'example.org', '*'])
})
