/** What the agent's schedule tools share. */
import { nextBackoffDelayMs, parseBackoffSteps } from '@larkspan/core/schedule/backoff.ts'
import { previewSlots } from '@larkspan/core/schedule/cronSlots.ts'
import { type Plan, planSchedule, type ScheduleWish } from '@larkspan/core/schedule/planSchedule.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positive, positiveWhole } from '@larkspan/core/schedule/taskInput.ts'
import { appLanguage, say } from '../../../base/say.ts'

/** For what a model asks of the user's money and machine. The user's own tasks have no such bounds. */
const MOST = { runs: 1000, days: 366, perHour: 12, runsAtAnyRate: 60, credits: 300, minutes: 120 }
const HOUR_MS = 3_600_000

/** Told with the tools, so that a model need not learn them from refusals. */
export const LIMITS = `Limits: within one hour at most ${MOST.perHour} runs, unless the task ends after ${MOST.runsAtAnyRate} or fewer; maxRuns up to ${MOST.runs}, which also ends a task on an event; expireHours up to ${MOST.days * 24}; ${MOST.credits} credits and ${MOST.minutes} minutes per run.`

/** Throws where a task would run longer, oftener or dearer than a model may decide. What is absent is not judged. */
export function requireModest(demand: Partial<ScheduledTask>, timezone: string): void {
  const { maxRuns, expireAtMs, maxCreditsPerRun, maxWallMsPerRun } = demand
  const isModest =
    (maxRuns ?? 0) <= MOST.runs &&
    (expireAtMs ?? 0) <= Date.now() + MOST.days * 24 * HOUR_MS &&
    (maxCreditsPerRun ?? 0) <= MOST.credits &&
    (maxWallMsPerRun ?? 0) <= MOST.minutes * 60_000 &&
    !isTooOften(demand, timezone)
  if (!isModest) throw new Error(say('scheduleTool.tooMuch', MOST))
}

/** Null where only the time is bounded: the clock keeps its rate. Events may come at any. */
export const runBound = (maxRuns: unknown, triggerKind: ScheduledTask['triggerKind'] = 'time') =>
  positiveWhole(maxRuns) ?? (triggerKind === 'time' ? null : MOST.runs)

/** "Every minute, 30 times" is not. What has run already counts too, or a task could be prolonged for ever. */
function isTooOften(demand: Partial<ScheduledTask>, timezone: string): boolean {
  const { maxRuns, expireAtMs, runCount = 0 } = demand
  const times = runTimes(demand, timezone)
  const left = times.filter((time) => time <= (expireAtMs ?? Infinity)).length
  if (Math.min(runCount + left, maxRuns ?? Infinity) <= MOST.runsAtAnyRate) return false
  return times.some((time, index) => (times[index + MOST.perHour] ?? Infinity) - time < HOUR_MS)
}

/** The next ones, as if the task had no end: enough to tell whether its runs are too many. */
function runTimes(
  { cronExpr, backoffStepsMs, runCount = 0 }: Partial<ScheduledTask>,
  timezone: string,
): number[] {
  const count = MOST.runsAtAnyRate + 1
  if (cronExpr) return previewSlots(cronExpr, timezone, Date.now(), count)
  if (!backoffStepsMs) return []
  const steps = parseBackoffSteps(backoffStepsMs)
  let time = Date.now()
  return Array.from({ length: count }, (_, run) => (time += nextBackoffDelayMs(steps, runCount + run)))
}

/** Throws the refusal, which the executor turns into the answer. */
export function planForAgent(wish: ScheduleWish): Plan {
  const plan = planSchedule(wish, Date.now(), appLanguage())
  if ('problem' in plan) throw new Error(say(`scheduleTool.${plan.problem}`, { detail: plan.detail ?? '' }))
  return plan
}

export const isMadeIn = (sessionId: string | undefined, task: ScheduledTask): boolean =>
  task.createdBy === 'ai' && task.createdFromSession === (sessionId || null)

export function expiryIn(hours: unknown): number | null {
  const lifetime = positive(hours)
  return (lifetime && positiveWhole(Date.now() + lifetime * 3_600_000)) ?? null
}
