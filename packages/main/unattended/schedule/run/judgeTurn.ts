/** How a run has ended, and what the user reads of it. Only a model that finished by itself has completed. */
import { readableFailure } from '@larkspan/core/agent/readableFailure.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import type { TurnResult } from '../../../agent/turn/Turn.ts'
import { say } from '../../../base/say.ts'
import type { HeadlessRunResult } from './HeadlessRunResult.ts'
import type { RunGate } from './RunGate.ts'
import type { RunMeter } from './RunMeter.ts'

const DONE_MARKER = '[SCHEDULE_DONE]'
const MAX_TEXT_CHARS = 800

type Verdict = Pick<HeadlessRunResult, 'state' | 'summary' | 'error' | 'budgetHit' | 'done'>

export function judgeTurn(
  { result, history }: TurnResult,
  meter: RunMeter,
  gate: RunGate,
  maxTurns: number,
): Verdict {
  const texts = history.flatMap(({ role, content }) => (role === 'assistant' && content?.trim()) || [])
  const { outcome, content } = result
  const { suspendedReason, hasEndedTask } = gate

  let budgetHit = (outcome === 'stopped' && meter.hit) || null
  if (outcome === 'summarized') budgetHit = say('schedule.budget.turns', { limit: maxTurns })
  if (outcome === 'over-budget') budgetHit = content.split('\n')[0]!

  const failure = ['failed', 'refused', 'cut-off'].includes(outcome) ? content : null
  let error = outcome === 'failed' ? readableFailure(content) : failure
  if (outcome === 'answered' && texts.length === 0 && meter.steps === 0 && !hasEndedTask)
    error = say('schedule.run.noOutput')

  let state: Verdict['state'] = outcome === 'answered' ? 'completed' : 'cancelled'
  if (error !== null) state = 'failed'
  if (suspendedReason) state = 'suspended'
  const done = state === 'completed' && (hasEndedTask || texts.some((text) => text.includes(DONE_MARKER)))

  const notes = [
    suspendedReason && say('schedule.summary.suspended', { reason: suspendedReason }),
    error && say('schedule.summary.error', { reason: error }),
    budgetHit && say('schedule.summary.budget', { reason: budgetHit }),
  ]
  const lastText = texts.findLast((text) => text !== failure) ?? ''
  const summary = summarize(lastText, notes.filter(Boolean).join(say('schedule.summary.and')), meter.steps)
  const ending = done && hasEndedTask ? `\n\n${say('schedule.summary.endedItself')}` : ''
  return { state, summary: summary + ending, error, budgetHit, done }
}

function summarize(lastText: string, notes: string, steps: number): string {
  const text = cutWithEllipsis(lastText, MAX_TEXT_CHARS)
  if (text && notes) return `${text}\n\n(${notes})`
  return (
    text || notes || say(steps > 0 ? 'schedule.summary.onlyTools' : 'schedule.summary.nothing', { steps })
  )
}
