/** What becomes of runs that the end of the program cut off: one that only reads is tried again, the rest are reported. */
import type { ScheduledRun } from '@larkspan/core/schedule/records.ts'
import { isEventTask, isOneShotTimeTask } from '@larkspan/core/schedule/taskRules.ts'
import { parsePatch } from '@larkspan/core/unattended/runPatch.ts'
import { say } from '../../../base/say.ts'
import { getExtra } from '../../../base/settings/store.ts'
import { isAccountAway } from '../isAccountAway.ts'
import { log } from '../log.ts'
import { addInbox } from '../store/inbox.ts'
import {
  claimTaskRun,
  countRunsForSlot,
  getRunPatch,
  listRuns,
  sweepRunningToInterrupted,
} from '../store/runs.ts'
import { getTask, switchOff, updateTask } from '../store/tasks.ts'
import { makeupFor } from './claimDueRun.ts'
import type { ClaimedRun } from './RunRequest.ts'
import { eventAgain } from './waitingEvents.ts'

/** After so many, the run itself is suspected of bringing the program down. */
const MAX_TRIES = 3

/** Answers the one run that begins again. */
export function recoverInterrupted(): ClaimedRun | undefined {
  const isSwitchedOff = !getExtra('scheduleEnabled')
  let again: ClaimedRun | undefined
  for (const run of sweepRunningToInterrupted()) {
    const task = getTask(run.taskId)
    if (!task) continue
    const tries = triesOf(run)
    const report = (what: 'interrupted' | 'crashing') => {
      // A one-off task whose time is used up would stay on and never run.
      if (isOneShotTimeTask(task) && task.nextRunAtMs === null) switchOff(task.id, 'failed')
      const n = parsePatch(getRunPatch(run.id) ?? '')?.files.length ?? 0
      addInbox({
        runId: run.id,
        taskId: task.id,
        kind: n > 0 ? 'pending_change' : 'interrupted',
        title: say(`schedule.inbox.${n > 0 ? 'cancelledChanged' : what}`, { name: task.name, tries, n }),
        body: say(`schedule.inbox.${what}Body`),
      })
    }

    // A trial by hand of an event task had no event.
    const isTrial = isEventTask(task) && !run.event
    if (task.permissionMode !== 'readonly' || isTrial || isSwitchedOff || again) report('interrupted')
    else if (tries >= MAX_TRIES) report('crashing')
    else if (run.event && task.enabled)
      updateTask(task.id, { waitingEvent: eventAgain(run.event, task), runCount: task.runCount - 1 })
    else if (isAccountAway(task) && run.slotUtcMs !== null)
      updateTask(task.id, { nextRunAtMs: run.slotUtcMs, runCount: task.runCount - 1 })
    else if (isAccountAway(task)) report('interrupted')
    else if (task.enabled) {
      const claimed = claimTaskRun(task.id, run.slotUtcMs)
      const makeup = run.slotUtcMs === null ? undefined : makeupFor(run.slotUtcMs, Date.now())
      if (claimed.ok) again = { task, runId: claimed.runId, makeup }
      log(`任务「${task.name}」readonly 重入（第 ${tries + 1} 次）`)
    }
  }
  return again
}

function triesOf({ taskId, slotUtcMs }: ScheduledRun): number {
  if (slotUtcMs !== null) return countRunsForSlot(taskId, slotUtcMs)
  const runs = listRuns(taskId)
  const firstOther = runs.findIndex(({ state }) => state !== 'interrupted')
  return firstOther < 0 ? runs.length : firstOther
}
