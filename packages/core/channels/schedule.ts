/** Scheduled agent tasks, their runs and inbox. */

import { anything } from '../json/checks.ts'
import { request, requestWith, signal } from './define.ts'

export const schedule = {
  status: request('schedule:status').gives<unknown>(),
  listTasks: request('schedule:listTasks').gives<unknown>(),
  createTask: requestWith('schedule:createTask', anything).gives<unknown>(),
  updateTask: request('schedule:updateTask', 'id', 'patch').gives<unknown>(),
  deleteTask: request('schedule:deleteTask', 'id').gives<unknown>(),
  setEnabled: request('schedule:setEnabled', 'id', 'enabled').gives<unknown>(),
  runNow: request('schedule:runNow', 'id').gives<unknown>(),
  listRuns: request('schedule:listRuns', 'taskId', 'limit').gives<unknown>(),
  listInbox: request('schedule:listInbox', 'includeArchived').gives<unknown>(),
  markInboxRead: request('schedule:markInboxRead', 'id').gives<unknown>(),
  archiveInbox: request('schedule:archiveInbox', 'id').gives<unknown>(),
  stopRun: request('schedule:stopRun').gives<unknown>(),
  previewSlots: request('schedule:previewSlots', 'cronExpr', 'timezone', 'count').gives<unknown>(),
  getPatch: request('schedule:getPatch', 'runId').gives<unknown>(),
  applyPatch: request('schedule:applyPatch', 'runId').gives<unknown>(),
  discardPatch: request('schedule:discardPatch', 'runId').gives<unknown>(),
  onChanged: signal('schedule:changed'),
}
