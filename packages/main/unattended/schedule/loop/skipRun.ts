import type { ScheduledTask, SkipReason } from '@larkspan/core/schedule/records.ts'
import { announceScheduleChange } from '../changes.ts'
import { log } from '../log.ts'
import { hasSkipRunSince, recordSkippedRun } from '../store/runs.ts'

/** Enters it in the history once a day for each reason: a row every minute would push the real runs out. */
export function skipRun(task: ScheduledTask, reason: SkipReason, summary: string): void {
  log(`任务「${task.name}」${summary}`)
  if (!hasSkipRunSince(task.id, reason, new Date().setHours(0, 0, 0, 0)))
    recordSkippedRun(task.id, task.nextRunAtMs, reason, summary)
  announceScheduleChange()
}
