/** The requests of the schedules page. */
import { attempt, errorText } from '@larkspan/core/result.ts'
import { previewSlots } from '@larkspan/core/schedule/cronSlots.ts'
import { localTimeZone } from '@larkspan/core/schedule/taskRules.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { announceScheduleChange } from './changes.ts'
import { changeTask, createUserTask, planOf, removeTask, switchTask } from './editTasks.ts'
import { realNextRunAtMs } from './loop/slots.ts'
import { learnRegistries } from './packageRegistries.ts'
import { applyPatch, archiveItem, discardPatch, readPatch } from './reviewPatch.ts'
import { currentScheduler, scheduleStatus, whyTaskWaits } from './scheduleService.ts'
import { listInbox, markInboxRead, settledAs } from './store/inbox.ts'
import { getRun, lastRunOf, listRuns } from './store/runs.ts'
import { listTasks } from './store/tasks.ts'

const MAX_PREVIEWED = 10

export const scheduleHandlers = {
  'schedule:status': scheduleStatus,

  'schedule:listTasks': () => {
    // Whoever looks at the tasks also sees which hosts these may ask; the page asks again when that brings something new.
    void learnRegistries()
    return listTasks().map((task) => ({
      ...task,
      nextRunAtMsReal: realNextRunAtMs(task),
      lastRun: lastRunOf(task.id),
      waits: whyTaskWaits(task),
    }))
  },
  'schedule:createTask': (input) => attempt(() => createUserTask(input)).finally(announceScheduleChange),
  'schedule:updateTask': ({ id, patch }) => changing(() => changeTask(id, patch)),
  'schedule:deleteTask': ({ id }) => changing(() => removeTask(id)),
  'schedule:setEnabled': ({ id, enabled }) => changing(() => switchTask(id, enabled)),
  'schedule:previewSlots': ({ cronExpr, timezone: wanted, count = 5 }) => {
    try {
      const { timezone } = planOf({ cronExpr, timezone: wanted?.trim() || localTimeZone() })
      return {
        slots: previewSlots(cronExpr, timezone, Date.now(), Math.min(count, MAX_PREVIEWED)),
        error: '',
      }
    } catch (error) {
      return { slots: [], error: errorText(error) }
    }
  },

  'schedule:runNow': ({ id }) =>
    currentScheduler()?.runNow(id) ?? { ok: false, error: say('schedule.runNow.stopped') },
  'schedule:stopRun': () => ({ ok: currentScheduler()?.stopRun('user') ?? false }),
  'schedule:listRuns': ({ taskId, limit }) => listRuns(taskId, limit),

  'schedule:listInbox': ({ includeArchived }) =>
    listInbox(includeArchived).map((item) => {
      const { sessionId = null, creditsUsed = null } = getRun(item.runId) ?? {}
      return { ...item, sessionId, creditsUsed, settledAs: settledAs(item) }
    }),
  'schedule:markInboxRead': ({ id }) => changing(() => markInboxRead(id)),
  'schedule:archiveInbox': ({ id }) => changing(() => archiveItem(id)),

  'schedule:getPatch': ({ runId }) => attempt(() => readPatch(runId)),
  'schedule:applyPatch': ({ runId }) => attempt(() => applyPatch(runId)).finally(announceScheduleChange),
  'schedule:discardPatch': ({ runId }) => changing(() => discardPatch(runId)),
} satisfies SomeHandlers

function changing(work: () => void | Promise<void>) {
  return attempt(async () => {
    await work()
    announceScheduleChange()
    return {}
  })
}
