/*
 * Checks which problem findProblem names when single fields of a good form are changed, and how
 * figuresOf reads an end date.
 */
import { expect, test } from 'vitest'
import { figuresOf, findProblem, newForm, type TaskForm } from './taskForm.ts'

/**
 * Passes the check as it stands, given a preview with one slot, so a case fails through its own
 * fields.
 */
const filled = { ...newForm('model', '/ws'), name: 'Check', prompt: 'Look.' }
const event = { presetId: 'event', triggerSpec: 'make' } as const

/**
 * 200.9 is floored to 200 and passes, while 0.5 becomes 0 and fails. The event with an id needs
 * its maxRuns to get past eventLimit and reach the check for kind.
 */
const cases: [Partial<TaskForm>, problem: string | undefined][] = [
  [{ maxToolCalls: '200.9' }, undefined],
  [{ maxToolCalls: '0.5' }, 'calls'],
  [{ cronExpr: '* * * * * *' }, 'cronFields'],
  [{ presetId: 'once', runAtLocal: '2001-01-01T09:00' }, 'runAtPast'],
  [event, 'eventLimit'],
  [{ ...event, maxRuns: '3', id: 'st_1' }, 'kind'],
  [{ expireDate: '1.1.2030' }, 'endDate'],
]
test.each(cases)('%j: %s', (fields, problem) => {
  expect(findProblem({ ...filled, ...fields }, { slots: [1], error: '' })).toBe(
    problem && `schedules.check.${problem}`,
  )
})

// Months count from 0 in Date, so the expected value is one millisecond before 1 February begins.
test('a task still runs on its end date', () => {
  expect(figuresOf({ ...filled, expireDate: '2030-01-31' }).expireAtMs).toBe(
    new Date(2030, 1, 1).getTime() - 1,
  )
})
