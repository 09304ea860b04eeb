/** What the agent's schedule tools share. */
import {
  type Plan,
  type PlanProblem,
  planSchedule,
  type ScheduleWish,
} from '@larkspan/core/schedule/planSchedule.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positive, positiveWhole } from '@larkspan/core/schedule/taskInput.ts'

const REFUSALS: Record<PlanProblem['problem'], string> = {
  noSchedule:
    '必须给 cron（5 字段）、runAt（一次性时刻）、backoff（退避式巡查）或 trigger（事件触发）之一。选择顺序：**本机进程退出/文件变化 → trigger**（最省最快）；只能主动查 → backoff。',
  noSpec:
    'trigger=process_exit 必须给 triggerSpec（命令或输出文件路径的片段，如 "train.py"；留空会匹配任何后台进程退出）。',
  badZone: '未知的时区 ',
  badCron: 'cron 表达式无效 —— ',
  noSlot: '无法计算下次触发时间（窗口内求不出）。',
  past: 'runAt 必须是未来时刻。',
}

/** Throws the refusal, which the executor turns into the answer. */
export function planForAgent(wish: ScheduleWish): Plan {
  const plan = planSchedule(wish, Date.now(), 'zh-CN')
  if ('problem' in plan) throw new Error(REFUSALS[plan.problem] + (plan.detail ?? ''))
  return plan
}

export const isMadeIn = (sessionId: string | undefined, task: ScheduledTask): boolean =>
  task.createdBy === 'ai' && task.createdFromSession === (sessionId || null)

export function expiryIn(hours: unknown): number | null {
  const lifetime = positive(hours)
  return (lifetime && positiveWhole(Date.now() + lifetime * 3_600_000)) ?? null
}
