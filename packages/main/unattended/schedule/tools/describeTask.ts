/** A task in one line, for the model. */
import { formatBackoffSteps, parseBackoffSteps } from '@larkspan/core/schedule/backoff.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { isEventTask } from '@larkspan/core/schedule/taskRules.ts'
import { realNextRunAtMs } from '../loop/slots.ts'

export function describeTask(task: ScheduledTask): string {
  return [
    `- ${task.id} 「${task.name}」${scheduleOf(task)}`,
    `${task.enabled ? '启用' : '已停'}${task.pausedReason ? `(${task.pausedReason})` : ''}`,
    `下次 ${dateText(realNextRunAtMs(task))}`,
    `已跑 ${task.runCount}${task.maxRuns ? `/${task.maxRuns}` : ''} 次`,
    task.createdBy === 'ai' ? '由 AI 创建' : '用户创建',
  ].join(' · ')
}

export const dateText = (timeMs: number | null): string => (timeMs ? new Date(timeMs).toLocaleString() : '—')

export const triggerText = ({ triggerKind, triggerSpec }: ScheduledTask): string =>
  `（${triggerKind === 'process_exit' ? '本机后台进程退出' : '工作区文件变化'}，条件：${triggerSpec ?? '任意'}）`

export const ladderText = (task: ScheduledTask): string =>
  `退避式：${formatBackoffSteps(parseBackoffSteps(task.backoffStepsMs))}`

function scheduleOf(task: ScheduledTask): string {
  if (isEventTask(task)) return `事件触发${triggerText(task)}`
  if (task.scheduleKind === 'backoff') return ladderText(task)
  return task.scheduleKind === 'cron'
    ? `cron「${task.cronExpr}」(${task.timezone})`
    : `一次性 @ ${dateText(task.runAtMs)}`
}
