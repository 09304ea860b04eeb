/** Stores how a run ended, draws the consequences for its task, and tells the user. */
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import type { InboxKind, ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { isOneShotTimeTask, taskExhausted } from '@larkspan/core/schedule/taskRules.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { parsePatch } from '@larkspan/core/unattended/runPatch.ts'
import { say } from '../../../base/say.ts'
import { deleteRunSessions } from '../deleteRunSessions.ts'
import { log } from '../log.ts'
import type { RunRequest } from '../loop/RunRequest.ts'
import { eventAgain } from '../loop/waitingEvents.ts'
import { notifySchedule } from '../notifySchedule.ts'
import { transaction } from '../store/database.ts'
import { addInbox } from '../store/inbox.ts'
import { finishRun, saveRunPatch } from '../store/runs.ts'
import { getTask, switchOff, updateTask } from '../store/tasks.ts'
import type { HeadlessRunResult } from './HeadlessRunResult.ts'

const MAX_FAILURES = 3
const MAX_SUMMARY_CHARS = 2000

type Ending = HeadlessRunResult['state'] | 'stalled' | 'budget' | 'interrupted'
type Settled = Omit<RunRequest, 'signal'> & { result: HeadlessRunResult; ending: Ending }

const INBOX_KINDS: Record<Ending, InboxKind> = {
  completed: 'found',
  cancelled: 'found',
  failed: 'failed',
  stalled: 'stalled',
  interrupted: 'interrupted',
  suspended: 'blocked_needs_approval',
  budget: 'budget_exhausted',
}

const TITLES_WITH_CHANGES: Partial<Record<Ending, MainTextKey>> = {
  completed: 'schedule.inbox.changed',
  stalled: 'schedule.inbox.stalledChanged',
  cancelled: 'schedule.inbox.cancelledChanged',
  interrupted: 'schedule.inbox.cancelledChanged',
}

/** Of a task that was deleted meanwhile nothing is kept. */
export function settleRun(request: RunRequest, result: HeadlessRunResult): void {
  const task = getTask(request.task.id)
  if (!task) {
    deleteRunSessions(result.sessionId ? [result.sessionId] : [])
    return
  }
  const run = { ...request, task, result, ending: endingOf(request, result) }
  transaction(() => {
    storeEnding(run)
    countFailures(run)
    // What begins again reports then.
    if (!giveBack(run, request.task)) fileReport(run, closeIfOver(run))
    warnOfCaps(run)
  })
  if (isWorthANotice(run))
    notifySchedule(say(`schedule.notice.${run.ending}`, { name: task.name }), result.summary)
}

function endingOf({ signal }: RunRequest, { state, budgetHit }: HeadlessRunResult): Ending {
  // The call that broke off may have failed before the stop was noticed.
  if (signal.reason === 'signed_out' && state !== 'completed') return 'interrupted'
  if (state !== 'cancelled') return state
  if (budgetHit) return 'budget'
  return signal.reason === 'stalled' ? 'stalled' : 'cancelled'
}

function storeEnding({ runId, result, ending }: Settled): void {
  const { creditsUsed, tokensIn, tokensOut, sessionId, error } = result
  const ifOverBudget = ending === 'budget' ? 'budget_exhausted' : null
  finishRun(runId, {
    state: ending === 'budget' ? 'cancelled' : ending,
    skipReason: ending === 'suspended' ? 'needs_approval' : ifOverBudget,
    summary: cutText(result.summary, MAX_SUMMARY_CHARS),
    creditsUsed,
    tokensIn,
    tokensOut,
    sessionId,
    error,
  })
}

function countFailures({ task, runId, result, ending }: Settled): void {
  if (ending === 'completed') updateTask(task.id, { consecutiveFailures: 0 })
  if (ending !== 'failed') return
  const values = { name: task.name, n: task.consecutiveFailures + 1 }
  updateTask(task.id, { consecutiveFailures: values.n })
  if (values.n < MAX_FAILURES || !task.enabled || isOneShotTimeTask(task)) return

  switchOff(task.id, 'consecutive_failures')
  const title = say('schedule.inbox.paused', values)
  addInbox({
    runId,
    taskId: task.id,
    kind: 'failed',
    title,
    body: `${result.summary}\n\n${say('schedule.inbox.pausedBody')}`,
  })
  notifySchedule(say('schedule.notice.paused', values), say('schedule.notice.pausedBody', values))
  log(title)
}

/** Undoes the claim of a run that its account has left: it begins again once that is back. A trial by hand does not. */
function giveBack(
  { task, ending }: Settled,
  { runCount, nextRunAtMs, waitingEvent }: ScheduledTask,
): boolean {
  if (ending !== 'interrupted' || task.permissionMode !== 'readonly' || task.runCount === runCount)
    return false
  return updateTask(task.id, { runCount, nextRunAtMs, waitingEvent: eventAgain(waitingEvent, task) })
}

/** What becomes of the task: nothing while it has further runs. */
type Outcome = 'onceDone' | 'onceNotDone' | 'lastRun' | undefined

/** A trial by hand of a one-off task leaves the planned run standing. */
function closeIfOver({ task, result, ending }: Settled): Outcome {
  if (isOneShotTimeTask(task)) {
    if (isStillAhead(task)) return undefined
    switchOff(task.id, ['failed', 'stalled', 'interrupted'].includes(ending) ? 'failed' : null)
    return ending === 'completed' ? 'onceDone' : 'onceNotDone'
  }
  const hasHadAllRuns = taskExhausted(task, Date.now()) === 'max_runs'
  if (!task.enabled || !(result.done || hasHadAllRuns)) return undefined
  switchOff(task.id)
  return hasHadAllRuns ? 'lastRun' : undefined
}

const isStillAhead = ({ nextRunAtMs }: ScheduledTask) => nextRunAtMs !== null && nextRunAtMs > Date.now()

function fileReport(run: Settled, outcome: Outcome): void {
  const { task, runId, result, ending, makeup, event } = run
  const { patch } = result
  if (ending === 'cancelled' && !patch && outcome !== 'lastRun') return

  if (patch) saveRunPatch(runId, patch.text)
  const values = {
    name: task.name,
    n: (patch && parsePatch(patch.text)?.files.length) ?? 0,
    note: patch?.isolationNote ?? '',
  }
  const title =
    (patch && TITLES_WITH_CHANGES[ending]) || (`schedule.inbox.${result.done ? 'done' : ending}` as const)
  const prefix = (event && say('schedule.inbox.byEvent')) ?? (makeup && say('schedule.inbox.madeUp')) ?? ''
  const paragraphs = [
    ending === 'interrupted' ? say('schedule.inbox.accountLeft') : result.summary,
    patch && say('schedule.inbox.patchKept', values),
    outcome && say(`schedule.inbox.${outcome}`, { n: task.maxRuns ?? 0 }),
  ]
  addInbox({
    runId,
    taskId: task.id,
    kind: patch ? 'pending_change' : INBOX_KINDS[ending],
    title: prefix + say(title, values),
    body: paragraphs.filter(Boolean).join('\n\n'),
    stale: makeup ? 1 : 0,
  })
}

function warnOfCaps({ task, runId, result }: Settled): void {
  for (const { layer, used, cap } of result.budgetWarnings) {
    const who = say(`schedule.warning.${layer}`, { name: task.name })
    const values = { who, used, cap, percent: Math.round((used / cap) * 100) }
    const title = say('schedule.warning.title', values)
    addInbox({ runId, taskId: task.id, kind: 'budget_warning', title, body: say('schedule.warning.body') })
    notifySchedule(say('schedule.notice.warning', values), say('schedule.notice.warningBody', values))
  }
}

function isWorthANotice({ task, ending }: Settled): boolean {
  if (ending === 'budget' || task.notifyOn === 'always') return true
  return task.notifyOn === 'failure' && !['completed', 'cancelled', 'interrupted'].includes(ending)
}
