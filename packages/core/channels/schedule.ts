/** Scheduled agent tasks, their runs and inbox. */
import { anything, request, requestWith, signal } from './define.ts'

export const schedule = {
  status: request('schedule:status').gives<any>(),
  listTasks: request('schedule:listTasks').gives<any>(),
  createTask: requestWith('schedule:createTask', anything).gives<any>(),
  updateTask: request('schedule:updateTask', 'id', 'patch').gives<any>(),
  deleteTask: request('schedule:deleteTask', 'id').gives<any>(),
  setEnabled: request('schedule:setEnabled', 'id', 'enabled').gives<any>(),
  runNow: request('schedule:runNow', 'id').gives<any>(),
  listRuns: request('schedule:listRuns', 'taskId', 'limit').gives<any>(),
  listInbox: request('schedule:listInbox', 'includeArchived').gives<any>(),
  markInboxRead: request('schedule:markInboxRead', 'id').gives<any>(),
  archiveInbox: request('schedule:archiveInbox', 'id').gives<any>(),
  stopRun: request('schedule:stopRun').gives<any>(),
  previewSlots: request('schedule:previewSlots', 'cronExpr', 'timezone', 'count').gives<any>(),
  getPatch: request('schedule:getPatch', 'runId').gives<any>(),
  applyPatch: request('schedule:applyPatch', 'runId').gives<any>(),
  discardPatch: request('schedule:discardPatch', 'runId').gives<any>(),
  onChanged: signal('schedule:changed'),
}
