import { expect, test } from 'vitest'
import { actionKey } from './actionKey.ts'
import { BudgetTracker, type LoopBudget, usageTotalTokens } from './BudgetTracker.ts'
import { evaluateStop } from './evaluateStop.ts'

/** One turn, 12 tokens, half a cent, 90 seconds, and two actions four times each. */
function spend(budget: LoopBudget): BudgetTracker {
  let now = 0
  const tracker = new BudgetTracker(budget, () => now)
  tracker.start()
  now = 90_000
  tracker.start()
  tracker.recordIteration()
  tracker.recordUsage({ inputTokens: 10, outputTokens: -5, cacheReadTokens: 2, costUsd: 0.005 })
  for (const key of 'abbbbaaa') tracker.recordAction(key)
  return tracker
}

test.each<[LoopBudget, reason: string | undefined]>([
  [{ maxIterations: 1, maxTokens: 0 }, '迭代 1 次 ≥ 1'],
  [{ maxIterations: 2, maxTokens: 12, maxWallTimeMs: 0 }, 'token 用量 12 ≥ 12'],
  [{ maxTokens: 13, maxCostUsd: 0.01 }, '成本 $0.01 ≥ $0.01'],
  [{ maxWallTimeMs: 60_000 }, '运行时长 90s ≥ 60s'],
  [{}, '工具 "a" 重复调用 4 次（≥ 4）'],
  [{ maxSterileRepeats: 5 }, undefined],
])('of the limits %o the first that is reached is told', (budget, reason) => {
  expect(spend(budget).check()?.reason).toBe(reason)
  expect(spend(budget).isExceeded()).toBe(reason !== undefined)
})

test('an abort weighs more than a fatal error, and that more than a budget', () => {
  const inputs = { budget: spend({}), fatal: { error: 'broken' } }
  expect(evaluateStop({ ...inputs, signal: { aborted: true } })).toEqual({
    kind: 'abort',
    reason: 'Aborted by signal',
  })
  expect(evaluateStop({ ...inputs, signal: { aborted: false } })).toEqual({ kind: 'fatal', error: 'broken' })
})

test('the key of an action ignores blanks around texts and tells long texts apart without holding them', () => {
  expect(actionKey('terminal', { lines: [' make\n'] })).toBe('terminal::{"lines":["make"]}')
  const [one, other] = ['a', 'b'].map((ending) => actionKey('write', 'x'.repeat(9000) + ending))
  expect(one).toMatch(/^write::"x{200}…\([\da-z]+\)"$/)
  expect(one).not.toBe(other)
  expect(actionKey('odd', 1n)).toBe('odd::[unserializable]')
})

test("a call's tokens are the service's total, or else the sum", () => {
  const usage = { promptTokens: 5, completionTokens: -1 }
  expect([usageTotalTokens(usage), usageTotalTokens({ ...usage, totalTokens: 9 })]).toEqual([5, 9])
})
