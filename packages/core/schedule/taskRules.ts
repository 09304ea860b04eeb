/** What follows from a task's record alone. */
import type { ScheduledTask } from './records.ts'

export const isEventTask = (task: ScheduledTask): boolean => task.triggerKind !== 'time'

export const isOneShotTimeTask = (task: ScheduledTask): boolean =>
  task.scheduleKind === 'once' && !isEventTask(task)

export const isCronTask = (task: ScheduledTask): boolean => task.scheduleKind === 'cron' && !isEventTask(task)

/** Which of its limits the task has reached. */
export function taskExhausted(task: ScheduledTask, now: number): 'max_runs' | 'expired' | undefined {
  if (task.maxRuns !== null && task.runCount >= task.maxRuns) return 'max_runs'
  return task.expireAtMs !== null && task.expireAtMs <= now ? 'expired' : undefined
}

export const localTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'

/** Lower case, without leading dots, each once. */
export const normalizeDomains = (entries: readonly string[]): string[] => [
  ...new Set(entries.map((entry) => entry.trim().toLowerCase().replace(/^\.+/, '')).filter(Boolean)),
]
