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

/** Lower case, each once, and without what people paste around a domain: "https://", "*.", the port and a page's path. */
export function normalizeDomains(entries: readonly string[]): string[] {
  const around = /^(?:https?:\/\/)?(?:\*?\.+)?|(?::\d+)?(?:\/.*)?$/g
  const domains = entries.map((entry) => entry.trim().toLowerCase().replace(around, ''))
  return [...new Set(domains.filter(Boolean))]
}
