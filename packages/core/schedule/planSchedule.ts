/** From a wish for when a task should run to the fields that say so: the one check, for the page and for the agent. */
import type { Language } from '../i18n/lookup.ts'
import { normalizeBackoffSteps } from './backoff.ts'
import { isTimeZone, nextCronSlot } from './cronSlots.ts'
import type { EventKind, ScheduledTask } from './records.ts'
import { validateCron } from './validateCron.ts'

/** Where several ways are given, the first of these counts. */
export interface ScheduleWish {
  triggerKind?: EventKind
  triggerSpec?: string
  cronExpr?: string
  /** Empty for the usual ladder. */
  backoffMinutes?: readonly number[]
  runAtMs?: number
  timezone: string
}

export type Plan = Pick<ScheduledTask, 'scheduleKind' | 'timezone'> &
  Partial<
    Pick<
      ScheduledTask,
      'cronExpr' | 'runAtMs' | 'backoffStepsMs' | 'triggerKind' | 'triggerSpec' | 'nextRunAtMs'
    >
  >

/** Who asked puts it into words. */
interface PlanProblem {
  problem: 'noSchedule' | 'noSpec' | 'badZone' | 'badCron' | 'noSlot' | 'past'
  /** The unknown zone, or what is wrong with the expression. */
  detail?: string
}

export function planSchedule(wish: ScheduleWish, now: number, language: Language): Plan | PlanProblem {
  const { triggerKind, backoffMinutes, runAtMs, timezone } = wish
  if (!isTimeZone(timezone)) return { problem: 'badZone', detail: timezone }

  if (triggerKind) {
    const triggerSpec = wish.triggerSpec?.trim() || null
    if (triggerKind === 'process_exit' && !triggerSpec) return { problem: 'noSpec' }
    return { scheduleKind: 'once', timezone, triggerKind, triggerSpec }
  }
  if (wish.cronExpr !== undefined) {
    const cronExpr = wish.cronExpr.trim()
    const cron = validateCron(cronExpr, language)
    if (!cron.ok) return { problem: 'badCron', detail: cron.error }
    const nextRunAtMs = nextCronSlot(cronExpr, timezone, now)
    return nextRunAtMs ? { scheduleKind: 'cron', timezone, cronExpr, nextRunAtMs } : { problem: 'noSlot' }
  }
  if (backoffMinutes) {
    const steps = normalizeBackoffSteps(backoffMinutes.map((minutes) => minutes * 60_000))
    const backoffStepsMs = JSON.stringify(steps)
    return { scheduleKind: 'backoff', timezone, backoffStepsMs, nextRunAtMs: now + steps[0]! }
  }
  if (runAtMs === undefined) return { problem: 'noSchedule' }
  if (runAtMs <= now) return { problem: 'past' }
  return { scheduleKind: 'once', timezone, runAtMs, nextRunAtMs: runAtMs }
}
