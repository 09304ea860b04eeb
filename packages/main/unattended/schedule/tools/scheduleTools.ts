/** The tools with which the agent of a chat schedules work. It may touch only the tasks that this chat has made. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positiveWhole } from '@larkspan/core/schedule/taskInput.ts'
import { isCronTask } from '@larkspan/core/schedule/taskRules.ts'
import { accountName } from '../../../account/accountSession.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { announceScheduleChange } from '../changes.ts'
import { scheduleStoreNotReadyReason, scheduleStoreReady } from '../store/database.ts'
import { addInbox } from '../store/inbox.ts'
import { getTask, listTasks, switchOff, type TaskPatch, updateTask } from '../store/tasks.ts'
import { expiryIn, isMadeIn, planForAgent, requireModest, runBound } from './agentTasks.ts'
import { createTool } from './createTool.ts'
import { describeTask } from './describeTask.ts'

/**
 * The wrapper in scheduleTools calls run without checking that it exists, so the type demands it.
 */
type RunnableTool = AgentTool & Required<Pick<AgentTool, 'run'>>

const listTool: RunnableTool = {
  name: 'schedule_list',
  description:
    'List the scheduled tasks this session created (with id, schedule, next run, run count). Use it before updating/cancelling, or to answer "what did you schedule for me?".',
  parameters: schema.object({}),
  run(_, { sessionId }) {
    // All tasks are read so that the rest can be counted: with five tasks, two of them from this
    // session, the two are listed and the other three appear only as a number.
    const all = listTasks()
    const own = all.filter((task) => isMadeIn(sessionId, task))
    if (all.length === 0) return say('scheduleTool.none')
    if (own.length === 0) return say('scheduleTool.noneHere', { count: all.length })
    const others = all.length - own.length
    return [
      say('scheduleTool.list', { list: own.map(describeTask).join('\n') }),
      ...(others > 0 ? [say('scheduleTool.others', { count: others })] : []),
    ].join('\n\n')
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
    const task = ownTask(args, sessionId, 'scheduleTool.notYoursToChange')
    const patch = patchOf(args, task)
    if (Object.keys(patch).length === 0) return toolError(say('scheduleTool.nothingToChange'))
    // The checks below need the task as it would be after the change, while nothing is saved yet.
    // A patch alone would not show whether the bound that is left standing is enough.
    const changed = { ...task, ...patch }
    // Either bound may go while the other stands. A task with expireAtMs can lose its maxRuns, but
    // one without it is refused here.
    if (!changed.maxRuns && !changed.expireAtMs) return toolError(say('scheduleTool.keepsEnd'))
    // Null means that a maxRuns was sent but is no positive whole number, so runBound chooses for
    // this kind of trigger. The result goes into both objects: patch is what gets stored, changed
    // is what gets checked and described.
    if (patch.maxRuns === null) patch.maxRuns = changed.maxRuns = runBound(undefined, task.triggerKind)
    const { cronExpr, backoffStepsMs, maxRuns, expireAtMs, runCount } = changed
    // A new name or prompt alone skips the limits, so a task can be renamed without its schedule
    // being judged again. A new cron or bound is checked along with the runs already made.
    if (Object.keys(patch).some((key) => key !== 'name' && key !== 'prompt'))
      requireModest({ cronExpr, backoffStepsMs, maxRuns, expireAtMs, runCount }, task.timezone)
    const { id } = task
    // The account of this moment is saved with each change. A falsy result means that nothing was
    // saved, so the announcement below waits for success.
    if (!updateTask(id, { ...patch, account: accountName() ?? undefined }))
      return toolError(say('scheduleTool.notSaved', { id }))
    announceScheduleChange()
    const outcome = patch.cronExpr ? 'scheduleTool.rescheduled' : 'scheduleTool.updated'
    return say(outcome, { id, task: describeTask(changed) })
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
    const { id, name, enabled } = ownTask(args, sessionId, 'scheduleTool.notYoursToStop')
    // Stopping twice is no error, and returning here keeps a second entry out of the inbox.
    if (!enabled) return say('scheduleTool.alreadyStopped', { id, name })
    switchOff(id)
    // The agent's reason becomes the text of the inbox entry; a missing or blank one is replaced
    // by a standard sentence.
    const body = trimmedArg(args.reason) || say('schedule.inbox.stoppedBody')
    addInbox({
      runId: '',
      taskId: id,
      kind: 'no_finding',
      title: say('schedule.inbox.stopped', { name }),
      body,
    })
    announceScheduleChange()
    return say('scheduleTool.stopped', { id, name })
  },
}

/**
 * Readiness is asked at each call and not when this list is built, so the tools can be offered
 * before the store is ready and begin to work as soon as it is. Until then a call returns a failed
 * result with the reason and does not touch the tasks.
 */
export const scheduleTools: AgentTool[] = [createTool, listTool, updateTool, cancelTool].map(
  (tool: RunnableTool) => ({
    ...tool,
    run: (...call) => (scheduleStoreReady() ? tool.run(...call) : unavailable()),
  }),
)

function unavailable(): FailedCall {
  const reason = scheduleStoreNotReadyReason() || say('scheduleTool.notReady')
  return { text: say('scheduleTool.unavailable', { reason }), failed: true }
}

/**
 * It throws instead of returning an error, so callers can use the task without a check. A call
 * without a session is refused even when the task exists. The caller passes the refusal, because
 * changing and stopping are worded differently.
 */
function ownTask(args: ToolArgs, sessionId: string | undefined, refusal: MainTextKey): ScheduledTask {
  const id = trimmedArg(args.id)
  const task = getTask(id)
  if (!task) throw new Error(say('scheduleTool.notFound', { id: id || say('scheduleTool.noId') }))
  if (!sessionId || !isMadeIn(sessionId, task)) throw new Error(say(refusal))
  return task
}

/** Models send null for what they mean to leave alone. */
function patchOf(args: ToolArgs, task: ScheduledTask): TaskPatch {
  const patch: TaskPatch = {}
  for (const key of ['name', 'prompt'] as const) if (trimmedArg(args[key])) patch[key] = trimmedArg(args[key])
  // An unusable number becomes null rather than being dropped, which updateTool takes as a request
  // to do without the old count.
  if (trimmedArg(args.maxRuns)) patch.maxRuns = positiveWhole(args.maxRuns) ?? null
  if (trimmedArg(args.expireHours)) patch.expireAtMs = expiryIn(args.expireHours)
  if (!trimmedArg(args.cron)) return patch

  // Only a cron task can get a new cron; the throw discards the rest of the patch too, so no half
  // of the change is saved. The task keeps its own timezone, and nextRunAtMs travels with cronExpr
  // so that the old time does not linger.
  if (!isCronTask(task)) throw new Error(say('scheduleTool.onlyCron'))
  const { cronExpr, nextRunAtMs } = planForAgent({ cronExpr: trimmedArg(args.cron), timezone: task.timezone })
  return { ...patch, cronExpr, nextRunAtMs }
}
