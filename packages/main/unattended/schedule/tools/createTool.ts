/** The agent schedules a task. Such a task only reads, and ends by itself. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import type { Plan } from '@larkspan/core/schedule/planSchedule.ts'
import { EVENT_KINDS, type ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { positive, positiveWhole } from '@larkspan/core/schedule/taskInput.ts'
import { isEventTask } from '@larkspan/core/schedule/taskRules.ts'
import { isStrongModel } from '@larkspan/engine/prompt/modelTiers.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { schema } from '../../../base/tools/schema.ts'
import { trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { announceScheduleChange } from '../changes.ts'
import { endedCommand } from '../loop/followCommands.ts'
import { notifySchedule } from '../notifySchedule.ts'
import { resolveTaskWorkspace } from '../resolveTaskWorkspace.ts'
import { createTask, listTasks } from '../store/tasks.ts'
import { expiryIn, isMadeIn, LIMITS, planForAgent, requireModest, runBound } from './agentTasks.ts'
import { dateText, describeTask, ladderText, triggerText } from './describeTask.ts'

/**
 * Twenty is the most that may be enabled at once for one session: run() refuses when the count has
 * already reached it. A task that is switched off no longer counts, so stopping one makes room.
 */
const MAX_ENABLED_AI_TASKS_PER_SESSION = 20
/**
 * The credits one run may use when the call gives no positive maxCreditsPerRun. The tier of the
 * model from taskDefaults() picks the figure: 120 for a strong one, 30 for another.
 */
const CREDITS_PER_RUN = { strong: 120, other: 30 }

/**
 * run() checks first and stores last: until createTask is reached, each refusal leaves the
 * schedule as it was. The helpers whose result is not tested for failure, planForAgent and
 * requireModest, can stop the call only by throwing.
 */
export const createTool = {
  name: 'schedule_create',
  description: `Create a SCHEDULED TASK that runs a prompt later on a cron schedule or once at a future time — ask the user to literally schedule recurring work ("check X every morning", "watch Y and tell me when it is done"). Use this instead of telling the user to configure it themselves. Rules (all enforced): the task runs READ-ONLY (no file writes, no shell), so it can only inspect (read/search/symbols/git/web) — it CANNOT fix anything; you MUST give a time bound (maxRuns or expireHours) — tasks cannot run forever; the user gets a notification and can see/stop/delete it in Settings → Scheduled Tasks. Keep the prompt self-contained: the task runs with no chat history. Tell the user what you scheduled and when. ${LIMITS}`,
  parameters: schema.object(
    {
      name: schema.string('Short user-facing name, in the user\'s language, e.g. "Nightly tests".'),
      prompt: schema.string(
        'The instruction the task runs each time (self-contained; no chat history available). State what to check and what counts as a finding.',
      ),
      cron: schema.string(
        '5-field cron: minute hour day-of-month month day-of-week, in the local timezone. e.g. "0 9 * * *" = daily 09:00, "*/30 * * * *" = every 30 min. Give this OR runAt OR backoff — only one of the three.',
      ),
      backoff: schema.boolean(
        'Backoff ladder instead of a fixed schedule — use this when the user says "watch X until it is done / tell me when it finishes / poll until ready". Default ladder 1min → 5 → 15 → 60 → hourly thereafter. In the task prompt, tell it to call schedule_cancel once the condition is met.',
      ),
      backoffMinutes: schema.array(
        { type: 'number' },
        'Optional custom backoff ladder in MINUTES, ascending (only with backoff:true). e.g. [1,5,15,60].',
      ),
      trigger: schema.oneOf(
        EVENT_KINDS,
        'PREFER THIS over polling when the condition is something we can observe locally: "process_exit" = a background process started via terminal runInBackground=true exits (use for "run this experiment/script and tell me when it finishes" — no polling, no wasted credits); "file_change" = the user saves or adds a workspace file, or another program changes one (use for "when I have edited X, do Y"; what you write with your own file tools never fires it). Requires triggerSpec for process_exit. The event payload reaches the task inside a <task-fire-payload> block.',
      ),
      triggerSpec: schema.string(
        'Match filter. For process_exit: a fragment of the command or output-file path (e.g. "train.py", "make"); required. For file_change: a path pattern relative to the TASK WORKSPACE — exact path, directory prefix ("src/"), suffix ("*.py"), "**" for any depth, comma-separated for several. The task workspace is what gets watched (it defaults to the current project), so the pattern is always workspace-relative.',
      ),
      runAt: schema.string(
        'One-shot: an ISO datetime (e.g. "2026-09-13T09:00:00") or epoch ms, must be in the future. Give this OR cron.',
      ),
      maxRuns: schema.integer(
        'Stop after this many runs. Provide this OR expireHours (at least one is REQUIRED).',
      ),
      expireHours: schema.number(
        'Auto-stop this many hours from now. Provide this OR maxRuns (at least one is REQUIRED).',
      ),
      maxCreditsPerRun: schema.number(
        'Optional per-run budget cap (defaults scale with the model). The task hard-stops when exceeded and reports partial results.',
      ),
      maxWallMinutes: schema.integer('Optional per-run wall-clock cap in minutes (default 30).'),
    },
    ['name', 'prompt'],
  ),
  run(args, { taskDefaults, sessionId, scope }) {
    if (!taskDefaults) return toolError(say('scheduleTool.cannotCreate'))
    // The model, the path and the timezone are taken from here and not from the arguments, so the
    // agent cannot pick them for its task.
    const { model, execPath, timezone } = taskDefaults()
    const [name, prompt] = [trimmedArg(args.name), trimmedArg(args.prompt)]
    if (!name) return toolError(say('scheduleTool.noName'))
    if (!prompt) return toolError(say('scheduleTool.noPrompt'))

    const ways = waysIn(args)
    // waysIn leaves a way undefined when it is not given, so this counts the ways. A cron together
    // with backoff:true makes two and is refused. No way at all passes here and goes on to
    // planForAgent.
    if (Object.values(ways).filter((way) => way !== undefined).length > 1)
      return toolError(say('scheduleTool.onlyOneWay'))
    // triggerSpec is added after the count because it narrows a trigger and is no way of starting
    // by itself.
    const plan = planForAgent({ ...ways, triggerSpec: trimmedArg(args.triggerSpec), timezone })
    // The parameters above do not offer permissionMode, but a model may send it all the same.
    // Missing or null counts as 'readonly'; another value is refused rather than quietly ignored.
    if ((args.permissionMode ?? 'readonly') !== 'readonly') return toolError(say('scheduleTool.onlyReads'))
    const expireAtMs = expiryIn(args.expireHours)
    // The bound has to come from the call itself, so this reads args.maxRuns before runBound has a
    // say. With maxRuns 0 and no expireHours, the call ends here.
    if (!positiveWhole(args.maxRuns) && !expireAtMs) return toolError(say('scheduleTool.needsEnd'))
    // Minutes become milliseconds before positiveWhole sees them: 30 gives 1,800,000 and 0.5 gives
    // 30,000. Without the argument the product is NaN, and null gives 0, so neither sets a limit.
    const bounds = {
      maxRuns: runBound(args.maxRuns, plan.triggerKind),
      expireAtMs,
      maxCreditsPerRun:
        positive(args.maxCreditsPerRun) ?? CREDITS_PER_RUN[isStrongModel(model) ? 'strong' : 'other'],
      maxWallMsPerRun: positiveWhole(Number(args.maxWallMinutes) * 60_000),
    }
    // Plan and bounds are judged together. This must stay ahead of createTask, or a task that is
    // turned down would already be stored.
    requireModest({ ...plan, ...bounds }, timezone)
    if (
      listTasks().filter((task) => task.enabled && isMadeIn(sessionId, task)).length >=
      MAX_ENABLED_AI_TASKS_PER_SESSION
    )
      return toolError(say('scheduleTool.tooMany', { max: MAX_ENABLED_AI_TASKS_PER_SESSION }))
    // When the awaited command is already over, a task for a single run is not created. The agent
    // gets the command's result as a normal answer, not as an error. A call with only expireHours
    // ends the same way, since Number(undefined) > 1 is false. With maxRuns 3 the task is made,
    // and the answer adds that it waits for the next such command.
    const ended = aboutEndedCommand(plan)
    // With several runs it is meant for the commands to come.
    if (ended && !(Number(args.maxRuns) > 1)) return say('scheduleTool.tooLate', { ended })
    const workspace = resolveTaskWorkspace(scope.projectPath || scope.workspacePath)
    if (!workspace.ok) return toolError(workspace.error)

    // createdBy and createdFromSession record where the task came from. A call without a session
    // stores null, and ownTask in scheduleTools.ts refuses calls without a session, so such a chat
    // cannot change or stop the task later.
    const task = createTask({
      ...{ name, prompt, ...plan, model, execPath, ...bounds },
      workspacePath: workspace.path,
      createdBy: 'ai',
      createdFromSession: sessionId || null,
    })
    announceScheduleChange()
    // This comes after createTask because the notice shows the next run time of the stored task.
    notifySchedule(
      say('schedule.notice.created'),
      say('schedule.notice.createdBody', { name, next: dateText(task.nextRunAtMs) }),
    )
    return [
      say('scheduleTool.created', { id: task.id, name }),
      describeTask(task),
      ...hintsFor(task),
      ...(ended ? [say('scheduleTool.waitsForNext', { ended })] : []),
      say('scheduleTool.whereToFind'),
    ].join('\n')
  },
} satisfies AgentTool

/**
 * An exit code of 0 is shown as 0; "?" stands in only for null or undefined.
 */
function aboutEndedCommand(plan: Plan): string | undefined {
  const ended = endedCommand(plan)
  if (!ended) return undefined
  const { cmd, exitCode, outputFile } = ended
  return say('scheduleTool.hasEnded', { command: cmd, code: exitCode ?? '?', file: outputFile })
}

/**
 * Reads the four ways to start a task, each undefined when not given. A ladder in backoffMinutes
 * is enough without backoff:true. With backoff:true alone the list is empty yet defined, so it
 * still counts as a way.
 */
function waysIn({ cron, runAt, backoff, backoffMinutes, trigger }: ToolArgs) {
  const minutes = Array.isArray(backoffMinutes) ? backoffMinutes.map(Number) : []
  const time = trimmedArg(runAt)
  // A runAt of digits alone is taken as epoch milliseconds, anything else goes through Date.parse,
  // which reads "2026-09-13T09:00:00" without an offset as local time. A trigger that is not among
  // EVENT_KINDS counts as not given.
  return {
    cronExpr: trimmedArg(cron) || undefined,
    runAtMs: positiveWhole(/^\d+$/.test(time) ? time : Date.parse(time)),
    backoffMinutes: backoff === true || minutes.length > 0 ? minutes : undefined,
    triggerKind: EVENT_KINDS.find((kind) => kind === trigger),
  }
}

/**
 * Cron and one-time tasks get no hint, as their line from describeTask already says when they run.
 */
function hintsFor(task: ScheduledTask): string[] {
  if (task.scheduleKind === 'backoff') return [say('scheduleTool.endsItself', { ladder: ladderText(task) })]
  return isEventTask(task) ? [say('scheduleTool.firesOnEvent', { trigger: triggerText(task) })] : []
}
