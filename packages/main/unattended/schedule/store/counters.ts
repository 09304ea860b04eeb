/** Numbers that outlive the program: the scheduler's last look at the clock, and the credits spent on each day. */
import { change, scalar } from './database.ts'

export const getMeta = (key: string): string | undefined =>
  scalar('SELECT value FROM schedule_meta WHERE key = ?', key)

export function getMetaNumber(key: string): number | undefined {
  const value = Number(getMeta(key))
  return Number.isFinite(value) ? value : undefined
}

export function setMeta(key: string, value: number | string): void {
  // Bound as a number, it would be stored as "1.0".
  change('INSERT OR REPLACE INTO schedule_meta (key, value) VALUES (?, ?)', key, String(value))
}

export const roundCredits = (credits: number): number => Math.round(credits * 1000) / 1000

/** Of one task, or of all. The day is a `localDateKey`: the machine's, whatever zone a task has. */
export const getDailyCredits = (day: string, taskId?: string): number =>
  getMetaNumber(keyOf(day, taskId)) ?? 0

/** To the task's counter and to that of all. */
export function addDailyCredits(day: string, taskId: string, credits: number): void {
  for (const owner of [taskId, undefined])
    setMeta(keyOf(day, owner), roundCredits(getDailyCredits(day, owner) + credits))
}

const keyOf = (day: string, taskId?: string) =>
  `daily_credits:${day.replaceAll('-', '')}${taskId ? `:${taskId}` : ''}`
