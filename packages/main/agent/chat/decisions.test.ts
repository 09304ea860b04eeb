import { expect, test, vi } from 'vitest'
import { isLongUnanswered, planDecisions, toolDecisions } from './decisions.ts'

test('a card waits for as long as the user thinks, and says when that holds others up', async () => {
  vi.useFakeTimers()
  const { signal } = new AbortController()
  const plan = planDecisions.wait('plan', signal)
  vi.advanceTimersByTime(4 * 60_000)
  const tool = toolDecisions.wait('tool', signal)
  const seen = [isLongUnanswered()]
  vi.advanceTimersByTime(2 * 60_000)
  seen.push(isLongUnanswered())
  planDecisions.answer('plan', { action: 'feedback', feedback: 'First the lamp' })
  seen.push(isLongUnanswered())
  vi.advanceTimersByTime(24 * 3_600_000)
  seen.push(isLongUnanswered())
  toolDecisions.answer('tool', { action: 'approve' })
  seen.push(isLongUnanswered())
  expect(seen).toEqual([false, true, false, true, false])
  expect([await plan, await tool]).toMatchObject([{ feedback: 'First the lamp' }, { action: 'approve' }])
})
