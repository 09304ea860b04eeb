/** What the user does to tasks on the schedules page. Each throws its refusal, and has then changed nothing. */
import { resolve } from 'node:path'
import type { Result } from '@larkspan/core/result.ts'
import { parseBackoffSteps } from '@larkspan/core/schedule/backoff.ts'
import { type Plan, planSchedule, type ScheduleWish } from '@larkspan/core/schedule/planSchedule.ts'
import { DEFAULT_CREDITS_PER_RUN, type ScheduledTask } from '@larkspan/core/schedule/records.ts'
import type { TaskChange, TaskInput } from '@larkspan/core/schedule/taskInput.ts'
import { isCronTask, isEventTask, localTimeZone, taskExhausted } from '@larkspan/core/schedule/taskRules.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { accountName } from '../../account/accountSession.ts'
import { appLanguage, say } from '../../base/say.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'
import { getCurrentWorkspacePath } from '../../workspace/project/trust.ts'
import { validateCommandForTask } from '../isolation/taskCommand.ts'
import { deleteRunSessions } from './deleteRunSessions.ts'
import { egressResolved } from './egress.ts'
import { endedCommand } from './loop/followCommands.ts'
import { learnRegistries } from './packageRegistries.ts'
import { resolveTaskWorkspace } from './resolveTaskWorkspace.ts'
import { currentScheduler } from './scheduleService.ts'
import { scheduleStoreNotReadyReason, scheduleStoreReady } from './store/database.ts'
import { createTask, deleteTask, getTask, type TaskPatch, updateTask } from './store/tasks.ts'

/**
 * The task is written in the last step, after all that can refuse it.
 */
export async function createUserTask(input: TaskInput): Promise<{ task: ScheduledTask }> {
  if (!scheduleStoreReady())
    throw new Error(say('schedule.storeClosed', { reason: scheduleStoreNotReadyReason() }))
  const [name, prompt] = [filled(input.name), filled(input.prompt)]
  // A backoff without steps is passed on as an empty list, so that planSchedule judges it as a
  // backoff and not as a wish without a schedule.
  const isBackoff = input.scheduleKind === 'backoff' || input.backoffMinutes?.length
  const plan = planOf({
    triggerKind: input.triggerKind === 'time' ? undefined : input.triggerKind,
    triggerSpec: input.triggerSpec,
    cronExpr: input.cronExpr?.trim() || undefined,
    backoffMinutes: isBackoff ? (input.backoffMinutes ?? []) : undefined,
    runAtMs: input.runAtMs,
    timezone: input.timezone?.trim() || localTimeZone(),
  })
  // With more than one run it may well be meant for the commands to come.
  const ended = input.maxRuns === 1 && endedCommand(plan)
  if (ended)
    throw new Error(say('schedule.commandEnded', { command: ended.cmd, code: ended.exitCode ?? '?' }))
  // Writing needs both the permission and the isolation; otherwise the task becomes readonly
  // without an error. A command then fails in the next step: 'allow' without isolateWrite and with
  // "make" is refused.
  const permissionMode = input.permissionMode === 'allow' && input.isolateWrite ? 'allow' : 'readonly'
  const command = await commandFor(permissionMode, input.command)
  const { path } = must(
    resolveTaskWorkspace(input.workspacePath ?? '', [getCurrentWorkspacePath(), getWorkspacePath()]),
  )
  // A relative path is resolved against the working folder of the process, not against the
  // workspace.
  const projectPath = input.projectPath ? resolve(input.projectPath) : null
  if (projectPath && !staysWithin(path, projectPath))
    throw new Error(say('schedule.projectOutside', { path: projectPath }))

  const { fqbn, port, maxToolCallsPerRun, maxWallMsPerRun, dailyCreditCap, notifyOn, maxRuns, expireAtMs } =
    input
  // The plan supplies the schedule fields. permissionMode and isolateWrite come from the same
  // decision, so 'allow' is stored with 1 and 'readonly' with 0.
  const task = createTask({
    ...{ name, prompt, ...plan, workspacePath: path, projectPath, fqbn, port },
    ...{ maxToolCallsPerRun, maxWallMsPerRun, dailyCreditCap, notifyOn, maxRuns, expireAtMs },
    model: input.model?.trim() ?? '',
    execPath: input.execPath ?? 'account',
    createdBy: 'user',
    permissionMode,
    isolateWrite: permissionMode === 'allow' ? 1 : 0,
    command,
    maxCreditsPerRun: input.maxCreditsPerRun ?? DEFAULT_CREDITS_PER_RUN,
  })
  return { task }
}

/** Rights can be given up here, never gained. From then on whoever is signed in pays. */
export async function changeTask(
  id: string,
  { permissionMode, cronExpr, timezone, command, ...rest }: TaskChange,
): Promise<void> {
  const task = existing(id)
  // The rest is a new object, so filling it in does not alter the caller's change.
  const patch: TaskPatch = rest
  // A key that is absent is left alone, but one that is present with undefined is refused like a
  // blank text.
  for (const key of ['name', 'prompt'] as const) if (key in patch) patch[key] = filled(patch[key])

  if (cronExpr !== undefined && !isCronTask(task)) throw new Error(say('schedule.notCron'))
  // A time zone alone is enough to plan anew. For a task without a cron expression it is dropped,
  // since it was taken out of the rest above.
  if (isCronTask(task) && (cronExpr ?? timezone) !== undefined)
    Object.assign(patch, replanned(task, cronExpr, timezone))
  // The command is checked against the mode the task has now. When the same change makes the task
  // readonly, the assignment below still replaces the command with null.
  if (command !== undefined) patch.command = await commandFor(task.permissionMode, command)
  // With its command, every later run would be refused.
  if (permissionMode === 'readonly') Object.assign(patch, { permissionMode, isolateWrite: 0, command: null })

  // The account is added after the count, so it is no change by itself. A wish for 'allow' alone
  // leaves the patch empty and is refused here.
  if (Object.keys(patch).length === 0 || !updateTask(id, { ...patch, account: accountName() ?? undefined }))
    throw new Error(say('schedule.nothingToChange'))
}

/** The editor sends the schedule with every change. While it is the same, a slot that is due and waits is kept. */
function replanned(task: ScheduledTask, cronExpr = task.cronExpr ?? '', timezone = task.timezone): TaskPatch {
  const plan = planOf({ cronExpr, timezone })
  // The stored expression came from a plan as well, so the plan's form is compared and not the
  // text as typed.
  const isSame = plan.cronExpr === task.cronExpr && timezone === task.timezone
  // Saved at 09:05 with the same schedule, a slot of 09:00 that still waits stays at 09:00; with
  // another schedule the plan's next slot replaces it. A task without a slot gets the planned one
  // in both cases.
  return { cronExpr: plan.cronExpr, timezone, nextRunAtMs: (isSame && task.nextRunAtMs) || plan.nextRunAtMs }
}

/** With its history, its inbox items and its run in flight. */
export function removeTask(id: string): void {
  existing(id)
  const scheduler = currentScheduler()
  // The run is told to stop while the record of its task still exists.
  if (scheduler?.running?.taskId === id) scheduler.stopRun('user')
  // deleteTask answers the ids of the chats. One that cannot be deleted is logged and does not
  // stop the removal.
  deleteRunSessions(deleteTask(id))
}

/**
 * Switching off leaves the next slot in place, and slotOnResume looks at it later. When switching
 * on, that function runs before the update, so its refusal leaves the task paused.
 */
export function switchTask(id: string, isOn: boolean): void {
  const task = existing(id)
  if (!isOn) updateTask(id, { enabled: 0, pausedReason: 'user', waitingEvent: null })
  else
    updateTask(id, {
      enabled: 1,
      pausedReason: null,
      consecutiveFailures: 0,
      nextRunAtMs: slotOnResume(task),
    })
}

/** What fell due during the pause is not made up. */
function slotOnResume(task: ScheduledTask): number | null {
  // One reading of the clock serves all the checks below.
  const now = Date.now()
  const limit = taskExhausted(task, now)
  if (limit)
    throw new Error(say(`schedule.resume.${limit}`, { runCount: task.runCount, maxRuns: task.maxRuns ?? 0 }))
  if (isEventTask(task)) return null
  // A slot still ahead is kept; one at this very moment counts as past.
  if ((task.nextRunAtMs ?? 0) > now) return task.nextRunAtMs
  // The wait starts over at the first step, whatever step had been reached: with a first step of 5
  // minutes, a task resumed at 10:00 runs at 10:05. The list must have at least one step.
  if (task.scheduleKind === 'backoff') return now + parseBackoffSteps(task.backoffStepsMs)[0]!

  // A one-off task is planned again with its old time, so one whose time went by in the pause is
  // refused as past.
  const when = isCronTask(task) ? { cronExpr: task.cronExpr ?? '' } : { runAtMs: task.runAtMs ?? 0 }
  const plan = planSchedule({ ...when, timezone: task.timezone }, now, appLanguage())
  if (!('problem' in plan)) return plan.nextRunAtMs ?? null
  // Problems other than these two share one message.
  const problem = plan.problem === 'badCron' || plan.problem === 'past' ? plan.problem : 'noSlot'
  throw new Error(say(`schedule.resume.${problem}`, { error: plan.detail ?? '' }))
}

/**
 * Turns a planning problem into a thrown message, so callers get a usable plan or none.
 * slotOnResume asks planSchedule itself because its refusals have their own texts.
 */
export function planOf(wish: ScheduleWish): Plan {
  const plan = planSchedule(wish, Date.now(), appLanguage())
  if ('problem' in plan) throw new Error(say(`schedule.plan.${plan.problem}`, { detail: plan.detail ?? '' }))
  return plan
}

function existing(id: string): ScheduledTask {
  const task = getTask(id)
  if (!task) throw new Error(say('schedule.noTask'))
  return task
}

/**
 * The default lets a missing text fail just as a blank one does.
 */
function filled(text = ''): string {
  if (!text.trim()) throw new Error(say('schedule.incomplete'))
  return text.trim()
}

async function commandFor(mode: ScheduledTask['permissionMode'], command: string | null | undefined) {
  // This must be awaited before the list of allowed hosts is read in the next line. Without a
  // command neither matters, and the answer is null in every mode.
  if (command) await learnRegistries()
  return must(validateCommandForTask(mode, command ?? '', egressResolved().list)).command
}

/**
 * Bridges the functions that answer a Result and the callers here, which refuse by throwing.
 */
function must<T extends object>(result: Result<T>): T {
  if (!result.ok) throw new Error(result.error)
  return result
}
