/** A task in one line, as the schedule tools name it. */
import { formatBackoffSteps, parseBackoffSteps } from '@larkspan/core/schedule/backoff.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { isEventTask } from '@larkspan/core/schedule/taskRules.ts'
import { appLanguage, say } from '../../../base/say.ts'
import { realNextRunAtMs } from '../loop/slots.ts'

/**
 * Runs read "3/10" when maxRuns is set and just "3" otherwise. updateTool passes a merged object
 * that was not read back from the store, so the line has to come from the fields of the task
 * alone.
 */
export function describeTask(task: ScheduledTask): string {
  return [
    say('taskLine.name', { id: task.id, name: task.name, schedule: scheduleOf(task) }),
    say(task.enabled ? 'taskLine.on' : 'taskLine.off') + (task.pausedReason ? `(${task.pausedReason})` : ''),
    say('taskLine.next', { time: dateText(realNextRunAtMs(task)) }),
    say('taskLine.runs', { count: task.maxRuns ? `${task.runCount}/${task.maxRuns}` : task.runCount }),
    say(task.createdBy === 'ai' ? 'taskLine.byAi' : 'taskLine.byUser'),
  ].join(' · ')
}

/**
 * Null and 0 both give the dash. The text follows the locale and timezone of this process, not
 * task.timezone.
 */
export const dateText = (timeMs: number | null): string => (timeMs ? new Date(timeMs).toLocaleString() : '—')

/**
 * Whatever is not 'process_exit' reads as a file change, so this suits event tasks only.
 */
export const triggerText = ({ triggerKind, triggerSpec }: ScheduledTask): string =>
  say(triggerKind === 'process_exit' ? 'taskLine.processExit' : 'taskLine.fileChange', {
    condition: triggerSpec ?? say('taskLine.any'),
  })

export const ladderText = (task: ScheduledTask): string =>
  say('taskLine.backoff', {
    steps: formatBackoffSteps(parseBackoffSteps(task.backoffStepsMs), appLanguage()),
  })

/**
 * Events are tested first, then backoff and cron. What remains is described as a single run at
 * runAtMs.
 */
function scheduleOf(task: ScheduledTask): string {
  if (isEventTask(task)) return say('taskLine.onEvent', { trigger: triggerText(task) })
  if (task.scheduleKind === 'backoff') return ladderText(task)
  return task.scheduleKind === 'cron'
    ? say('taskLine.cron', { expression: task.cronExpr ?? '', zone: task.timezone })
    : say('taskLine.once', { time: dateText(task.runAtMs) })
}
