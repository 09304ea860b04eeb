/** The stored tasks. Nothing here computes a schedule. */
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { accountName } from '../../../account/accountSession.ts'
import { change, insert, rows, scalar, transaction, update } from './database.ts'
import { selectFrom } from './schema.ts'

const TASKS = selectFrom('scheduled_tasks')

type Essential =
  | 'name'
  | 'prompt'
  | 'scheduleKind'
  | 'timezone'
  | 'workspacePath'
  | 'model'
  | 'execPath'
  | 'createdBy'
  | 'maxCreditsPerRun'
export type NewTask = Pick<ScheduledTask, Essential> & Partial<Omit<ScheduledTask, 'id'>>

/** What kind of task it is, where it works and who made it stay as they were. */
export type TaskPatch = Partial<
  Omit<
    ScheduledTask,
    'id' | 'scheduleKind' | 'triggerKind' | 'workspacePath' | 'createdBy' | 'createdFromSession'
  >
>

/** Throws when it cannot be stored. Whatever is asked for, a task of the agent's can only read. Whoever is signed in pays. */
export function createTask(task: NewTask): ScheduledTask {
  const now = Date.now()
  const isWritable = task.createdBy === 'user' && task.permissionMode === 'allow'
  const rights = isWritable ? {} : { permissionMode: 'readonly', isolateWrite: 0, command: null }
  return transaction(
    () =>
      getTask(
        insert('scheduled_tasks', 'st_', {
          account: accountName(),
          ...task,
          ...rights,
          createdAtMs: now,
          updatedAtMs: now,
        }),
      )!,
  )
}

export const getTask = (id: string): ScheduledTask | undefined => select('WHERE id = ?', id)[0]

/** Newest first. */
export const listTasks = (): ScheduledTask[] => select('ORDER BY created_at_ms DESC, rowid DESC')

/** Earliest first. */
export const listDueTasks = (now: number): ScheduledTask[] =>
  select('WHERE enabled = 1 AND next_run_at_ms <= ? ORDER BY next_run_at_ms', now)

/** Those that have reached a limit. The last run of one may still be going on. */
export const listExhaustedTasks = (now: number): ScheduledTask[] =>
  select('WHERE enabled = 1 AND (expire_at_ms <= ? OR run_count >= max_runs)', now)

/** The one that has not run for the longest time first. */
export const listEventTasks = (): ScheduledTask[] =>
  select("WHERE enabled = 1 AND trigger_kind NOT IN ('time', '') ORDER BY last_run_at_ms")

export const countEnabledTasks = (): number =>
  scalar<number>('SELECT COUNT(*) FROM scheduled_tasks WHERE enabled = 1') ?? 0

/** False when there is no such task. */
export const updateTask = (id: string, patch: TaskPatch): boolean =>
  update('scheduled_tasks', id, { ...patch, updatedAtMs: Date.now() })

/** Gives those that belong to nobody yet to whoever is signed in. */
export function adoptTasks(): void {
  change('UPDATE scheduled_tasks SET account = ? WHERE account IS NULL', accountName())
}

export function switchOff(id: string, pausedReason: ScheduledTask['pausedReason'] = null): void {
  updateTask(id, { enabled: 0, pausedReason, nextRunAtMs: null, waitingEvent: null })
}

/** With its runs and its inbox items. Answers the chat sessions of the runs, which another store holds. */
export function deleteTask(id: string): string[] {
  return transaction(() => {
    change('DELETE FROM schedule_inbox WHERE task_id = ?', id)
    change('DELETE FROM scheduled_tasks WHERE id = ?', id)
    return rows<{ session: string | null }>(
      'DELETE FROM scheduled_task_runs WHERE task_id = ? RETURNING session_id AS session',
      id,
    ).flatMap(({ session }) => session || [])
  })
}

function select(clauses: string, ...values: (string | number)[]): ScheduledTask[] {
  return rows<ScheduledTask>(`${TASKS} ${clauses}`, ...values).map((task) => ({
    ...task,
    triggerKind: task.triggerKind || 'time',
  }))
}
