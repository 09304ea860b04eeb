/** When a task runs next, and when the scheduler wakes for that. */
import { errorText } from '@larkspan/core/result.ts'
import { nextBackoffDelayMs, parseBackoffSteps } from '@larkspan/core/schedule/backoff.ts'
import { applyJitter, nextCronSlot } from '@larkspan/core/schedule/cronSlots.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { log } from '../log.ts'
import { listTasks, updateTask } from '../store/tasks.ts'

const RETRY_MS = 60_000
const MAX_PERIODS_KEPT = 1000

const periods = new Map<string, number>()

/** Null when the task has no further slot. `runCount` picks the step of a ladder. */
export function nextSlotAfter(task: ScheduledTask, fromMs: number, runCount = task.runCount): number | null {
  if (task.scheduleKind === 'backoff')
    return fromMs + nextBackoffDelayMs(parseBackoffSteps(task.backoffStepsMs), runCount)
  if (task.scheduleKind !== 'cron') return null
  try {
    return nextCronSlot(task.cronExpr ?? '', task.timezone, fromMs) ?? null
  } catch (error) {
    log(`任务「${task.name}」算不出下一个槽位（${errorText(error)}）→ 1 分钟后再试`)
    return fromMs + RETRY_MS
  }
}

/** After the clock was set back: what was planned while it was ahead would stay there, perhaps for years. */
export function planAnew(now: number): void {
  for (const task of listTasks()) {
    const next = nextSlotAfter(task, now)
    if (next !== null && next < (task.nextRunAtMs ?? 0)) updateTask(task.id, { nextRunAtMs: next })
  }
}

/** The next slot with its jitter, which moves only the waking: what is stored is the slot. */
export function realNextRunAtMs(task: ScheduledTask): number | null {
  const slot = task.nextRunAtMs
  return slot !== null && task.scheduleKind === 'cron'
    ? applyJitter(slot, task.id, periodAfter(task, slot))
    : slot
}

function periodAfter(task: ScheduledTask, slot: number): number {
  const key = `${slot} ${task.timezone} ${task.cronExpr}`
  if (periods.size > MAX_PERIODS_KEPT) periods.clear()
  return periods.getOrInsertComputed(key, () => (nextSlotAfter(task, slot) ?? slot) - slot)
}
