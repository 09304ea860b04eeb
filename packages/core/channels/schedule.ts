/** Scheduled agent tasks, their runs and inbox. */

import { flag, maybe, text } from '../json/checks.ts'
import type { Result } from '../result.ts'
import type {
  ListedInboxItem,
  ListedTask,
  ScheduledRun,
  ScheduledTask,
  ScheduleStatus,
} from '../schedule/records.ts'
import { positiveWhole, taskChange, taskInput } from '../schedule/taskInput.ts'
import type { RunPatch, SkippedFile } from '../unattended/runPatch.ts'
import { changeSignal, request, requestWith } from './define.ts'

const id = ['id', text] as const
const runId = ['runId', text] as const

export interface PatchView extends RunPatch {
  stats: { added: number; removed: number }
  /** When it was applied or discarded. */
  appliedAtMs: number | null
}

export interface AppliedPatch {
  applied: number
  skipped: SkippedFile[]
  summary: string
  /** What was skipped still waits. */
  keptPending: boolean
}

export const schedule = {
  status: request('schedule:status').gives<ScheduleStatus>(),
  /** A task, a run, the inbox or the status is no longer what it was. */
  onChanged: changeSignal('schedule:changed'),

  listTasks: request('schedule:listTasks').gives<ListedTask[]>(),
  createTask: requestWith('schedule:createTask', taskInput).gives<Result<{ task: ScheduledTask }>>(),
  updateTask: request('schedule:updateTask', id, ['patch', taskChange]).gives<Result>(),
  deleteTask: request('schedule:deleteTask', id).gives<Result>(),
  setEnabled: request('schedule:setEnabled', id, ['enabled', flag]).gives<Result>(),
  previewSlots: request(
    'schedule:previewSlots',
    ['cronExpr', text],
    ['timezone', maybe(text)],
    ['count', positiveWhole],
  ).gives<{ slots: number[]; error: string }>(),

  runNow: request('schedule:runNow', id).gives<Result<{ runId: string }>>('prefers-saved-files'),
  /** Not `ok` when nothing runs. */
  stopRun: request('schedule:stopRun').gives<{ ok: boolean }>(),
  listRuns: request('schedule:listRuns', ['taskId', text], ['limit', positiveWhole]).gives<ScheduledRun[]>(),

  listInbox: request('schedule:listInbox', ['includeArchived', maybe(flag)]).gives<ListedInboxItem[]>(),
  markInboxRead: request('schedule:markInboxRead', id).gives<Result>(),
  archiveInbox: request('schedule:archiveInbox', id).gives<Result>(),

  getPatch: request('schedule:getPatch', runId).gives<Result<PatchView>>(),
  applyPatch: request('schedule:applyPatch', runId).gives<Result<AppliedPatch>>('needs-saved-files'),
  discardPatch: request('schedule:discardPatch', runId).gives<Result>(),
}
