/** For tests: an empty schedule store of a fresh user, and tasks to put into it. */
import { onTestFinished } from 'vitest'
import { freshProfile } from '../../../toolchain/plugins/testing/freshProfile.ts'
import { closeScheduleStore, initScheduleStore } from '../store/database.ts'
import { createTask, type NewTask } from '../store/tasks.ts'

export function freshStore(): void {
  initScheduleStore(freshProfile().home)
  onTestFinished(closeScheduleStore)
}

export const addTask = (fields: Partial<NewTask> = {}) =>
  createTask({
    name: 'Check',
    prompt: 'Look.',
    scheduleKind: 'once',
    timezone: 'UTC',
    workspacePath: '/ws',
    model: 'any',
    execPath: 'local',
    createdBy: 'user',
    maxCreditsPerRun: 30,
    ...fields,
  })
