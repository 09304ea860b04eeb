import { annotateError } from '@larkspan/ai/errorClassification.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ModelCall, TurnModel } from '../../../agent/models/TurnModel.ts'
import { patientModel } from './patientModel.ts'

test.each([
  ['a service that is busy for three minutes', 503, 3, 'answered'],
  ['a service that is away for an hour', 503, 60, 'failed'],
  ['a wrong key', 401, 0.001, 'failed'],
])('%s', async (_, status, minutes, outcome) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const backAt = Date.now() + minutes * 60_000
  const call = vi.fn(async () => {
    if (Date.now() < backAt) throw annotateError('No.', status)
    return { content: 'Yes.' }
  })
  const model = patientModel({ call } as unknown as TurnModel, new AbortController().signal)
  const ended = model.call({} as ModelCall).then(
    () => 'answered',
    () => 'failed',
  )
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(await ended).toBe(outcome)
  expect(call.mock.calls.length).toBeLessThan(20)
})
