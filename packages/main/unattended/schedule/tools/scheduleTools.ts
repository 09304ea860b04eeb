/** The tools with which the agent of a chat schedules work. It may touch only the tasks that this chat has made. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positiveWhole } from '@larkspan/core/schedule/taskInput.ts'
import { isCronTask } from '@larkspan/core/schedule/taskRules.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { announceScheduleChange } from '../changes.ts'
import { scheduleStoreNotReadyReason, scheduleStoreReady } from '../store/database.ts'
import { addInbox } from '../store/inbox.ts'
import { getTask, listTasks, switchOff, type TaskPatch, updateTask } from '../store/tasks.ts'
import { expiryIn, isMadeIn, planForAgent } from './agentTasks.ts'
import { createTool } from './createTool.ts'
import { describeTask } from './describeTask.ts'

type RunnableTool = AgentTool & Required<Pick<AgentTool, 'run'>>

const listTool: RunnableTool = {
  name: 'schedule_list',
  description:
    'List the scheduled tasks this session created (with id, schedule, next run, run count). Use it before updating/cancelling, or to answer "what did you schedule for me?".',
  parameters: schema.object({}),
  run(_, { sessionId }) {
    const all = listTasks()
    const own = all.filter((task) => isMadeIn(sessionId, task))
    if (all.length === 0) return '当前没有任何定时任务。'
    if (own.length === 0)
      return `当前有 ${all.length} 个定时任务，但都不是本会话创建的（你只能查看和修改自己创建的任务）。`
    const others = all.length - own.length
    const rest = others > 0 ? `\n\n另有 ${others} 个任务由用户或其它会话创建（可查看但不可修改）。` : ''
    return `本会话创建的定时任务（可管理）：\n${own.map(describeTask).join('\n')}${rest}`
  },
}

const updateTool: RunnableTool = {
  name: 'schedule_update',
  description:
    'Change a scheduled task you created (prompt / name / cron / maxRuns / expireHours). Cannot touch tasks the user created. The next run time is recomputed automatically when the cron changes.',
  parameters: schema.object(
    {
      id: schema.string('Task id from schedule_list (st_...).'),
      prompt: schema.string('New instruction text.'),
      name: schema.string('New display name.'),
      cron: schema.string('New 5-field cron expression.'),
      maxRuns: schema.integer('New run-count cap.'),
      expireHours: schema.number('New time bound, in hours from now.'),
    },
    ['id'],
  ),
  run(args, { sessionId }) {
    const task = ownTask(args, sessionId, '只能修改由本会话创建的任务（用户创建的任务请在设置页改）。')
    const patch = patchOf(args, task)
    if (Object.keys(patch).length === 0)
      return toolError('没有给任何要修改的字段（prompt / name / cron / maxRuns / expireHours）。')
    const changed = { ...task, ...patch }
    if (!changed.maxRuns && !changed.expireAtMs)
      return toolError(
        '任务必须保留时限 —— 不允许把 maxRuns 与 expireHours 一起清掉（那就成了永久运行的任务）。要停掉它请用 schedule_cancel。',
      )
    if (!updateTask(task.id, patch)) return toolError(`任务 ${task.id} 未能保存。`)
    announceScheduleChange()
    return `已更新任务 ${task.id}${patch.cronExpr ? '（计划已改，下次触发已重算）' : ''}：\n${describeTask(changed)}`
  },
}

const cancelTool: RunnableTool = {
  name: 'schedule_cancel',
  description:
    'Stop a scheduled task you created — this is how a watching task ENDS ITSELF once its condition is met (call it from inside the task run, after reporting the result). Stops (disables) rather than deletes: the user still sees it in Settings and can re-enable it.',
  parameters: schema.object({
    id: schema.string('Task id (st_...). Omit only when stopping the task that is currently running.'),
    reason: schema.string(
      'Short reason shown to the user, in the user\'s language, e.g. "The experiment is done".',
    ),
  }),
  run(args, { sessionId }) {
    const { id, name, enabled } = ownTask(args, sessionId, '只能停止由本会话创建的任务。')
    if (!enabled) return `任务 ${id}「${name}」已经是停止状态。`
    switchOff(id)
    const body = trimmedArg(args.reason) || say('schedule.inbox.stoppedBody')
    addInbox({
      runId: '',
      taskId: id,
      kind: 'no_finding',
      title: say('schedule.inbox.stopped', { name }),
      body,
    })
    announceScheduleChange()
    return `已停止任务 ${id}「${name}」（未删除；用户可在设置页重新启用）。`
  },
}

export const scheduleTools: AgentTool[] = [createTool, listTool, updateTool, cancelTool].map(
  (tool: RunnableTool) => ({
    ...tool,
    run: (...call) =>
      scheduleStoreReady()
        ? tool.run(...call)
        : `定时任务当前不可用：${scheduleStoreNotReadyReason() || '调度库未就绪'}（请在设置页检查；不要重试本工具）`,
  }),
)

function ownTask(args: ToolArgs, sessionId: string | undefined, refusal: string): ScheduledTask {
  const id = trimmedArg(args.id)
  const task = getTask(id)
  if (!task) throw new Error(`找不到任务 ${id || '(未给 id)'}。`)
  if (!sessionId || !isMadeIn(sessionId, task)) throw new Error(refusal)
  return task
}

/** Models send null for what they mean to leave alone. */
function patchOf(args: ToolArgs, task: ScheduledTask): TaskPatch {
  const patch: TaskPatch = {}
  for (const key of ['name', 'prompt'] as const) if (trimmedArg(args[key])) patch[key] = trimmedArg(args[key])
  if (trimmedArg(args.maxRuns)) patch.maxRuns = positiveWhole(args.maxRuns) ?? null
  if (trimmedArg(args.expireHours)) patch.expireAtMs = expiryIn(args.expireHours)
  if (!trimmedArg(args.cron)) return patch

  if (!isCronTask(task))
    throw new Error('只有 cron 任务可以修改 cron 表达式；要换计划类型，请停掉它再新建一个。')
  const { cronExpr, nextRunAtMs } = planForAgent({ cronExpr: trimmedArg(args.cron), timezone: task.timezone })
  return { ...patch, cronExpr, nextRunAtMs }
}
