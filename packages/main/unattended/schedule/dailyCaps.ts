/** What a task, and all tasks together, may spend on one day. A one-off task is bound by neither. */
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { isOneShotTimeTask } from '@larkspan/core/schedule/taskRules.ts'
import { say } from '../../base/say.ts'
import { getExtra } from '../../base/settings/store.ts'
import { getDailyCredits } from './store/counters.ts'

const WARNING_PERCENTS = [50, 80, 100]

export interface DailyCap {
  layer: 'task' | 'global'
  used: number
  cap: number
}

function dailyCapsOf(task: ScheduledTask, day: string): DailyCap[] {
  if (isOneShotTimeTask(task)) return []
  const caps: DailyCap[] = [
    { layer: 'task', used: getDailyCredits(day, task.id), cap: task.dailyCreditCap ?? 0 },
    { layer: 'global', used: getDailyCredits(day), cap: getExtra('scheduleDailyCreditCap') },
  ]
  return caps.filter(({ cap }) => cap > 0)
}

/** Says which cap is reached, if one is. */
export function dailyQuotaHit(task: ScheduledTask, day: string): string | undefined {
  const reached = dailyCapsOf(task, day).find(({ used, cap }) => used >= cap)
  return reached && say(`schedule.budget.${reached.layer}`, { used: reached.used, cap: reached.cap })
}

/** Those that went over a half, four fifths or the whole while these credits were spent. */
export const capsCrossedBy = (credits: number, task: ScheduledTask, day: string): DailyCap[] =>
  dailyCapsOf(task, day).filter(({ used, cap }) => levelOf(used, cap) > levelOf(used - credits, cap))

const levelOf = (used: number, cap: number) =>
  WARNING_PERCENTS.filter((percent) => (used / cap) * 100 >= percent).length
