/** What the agent's schedule tools share. */
import { nextBackoffDelayMs, parseBackoffSteps } from '@larkspan/core/schedule/backoff.ts'
import { previewSlots } from '@larkspan/core/schedule/cronSlots.ts'
import { type Plan, planSchedule, type ScheduleWish } from '@larkspan/core/schedule/planSchedule.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positive, positiveWhole } from '@larkspan/core/schedule/taskInput.ts'
import { appLanguage, say } from '../../../base/say.ts'

/** For what a model asks of the user's money and machine. The user's own tasks have no such bounds. */
const MOST = { runs: 1000, days: 366, perHour: 12, credits: 300, minutes: 120 }
const HOUR_MS = 3_600_000

/** Told with the tools, so that a model need not learn them from refusals. */
export const LIMITS = `Limits: within one hour at most ${MOST.perHour} runs; maxRuns up to ${MOST.runs}, which also ends a task on an event; expireHours up to ${MOST.days * 24}; ${MOST.credits} credits and ${MOST.minutes} minutes per run.`

type Demand = Partial<
  Pick<
    ScheduledTask,
    'cronExpr' | 'backoffStepsMs' | 'maxRuns' | 'expireAtMs' | 'maxCreditsPerRun' | 'maxWallMsPerRun'
  >
>

/** Throws where a task would run longer, oftener or dearer than a model may decide. What is absent is not judged. */
export function requireModest(demand: Demand, timezone: string): void {
  const { maxRuns, expireAtMs, maxCreditsPerRun, maxWallMsPerRun } = demand
  const isModest =
    (maxRuns ?? 0) <= MOST.runs &&
    (expireAtMs ?? 0) <= Date.now() + MOST.days * 24 * HOUR_MS &&
    (maxCreditsPerRun ?? 0) <= MOST.credits &&
    (maxWallMsPerRun ?? 0) <= MOST.minutes * 60_000 &&
    !isTooOften(runTimes(demand, timezone))
  if (!isModest) throw new Error(say('scheduleTool.tooMuch', MOST))
}

/** Null where only the time is bounded: the clock keeps its rate. Events may come at any. */
export const runBound = (maxRuns: unknown, triggerKind: ScheduledTask['triggerKind'] = 'time') =>
  positiveWhole(maxRuns) ?? (triggerKind === 'time' ? null : MOST.runs)

const isTooOften = (times: number[]) =>
  times.some((time, index) => (times[index + MOST.perHour] ?? Infinity) - time < HOUR_MS)

/** The first ones, enough to show how dense they are, and none that a bound rules out. */
function runTimes(demand: Demand, timezone: string): number[] {
  const { cronExpr, backoffStepsMs, maxRuns, expireAtMs } = demand
  const times = cronExpr ? previewSlots(cronExpr, timezone, Date.now(), 3 * MOST.perHour) : []
  if (backoffStepsMs) {
    const steps = parseBackoffSteps(backoffStepsMs)
    let time = Date.now()
    for (let run = 0; run < steps.length + MOST.perHour; run++)
      times.push((time += nextBackoffDelayMs(steps, run)))
  }
  return times.slice(0, maxRuns ?? undefined).filter((time) => time <= (expireAtMs ?? Infinity))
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
