/** What the agent's schedule tools share. */
import { type Plan, planSchedule, type ScheduleWish } from '@larkspan/core/schedule/planSchedule.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positive, positiveWhole } from '@larkspan/core/schedule/taskInput.ts'
import { appLanguage, say } from '../../../base/say.ts'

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
