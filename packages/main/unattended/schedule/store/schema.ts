/** The tables of `schedule.db`, and the check that it can keep its promise: no slot of a task runs twice. */

import type { DatabaseSync } from 'node:sqlite'
import {
  NON_OCCUPYING_STATES,
  type ScheduledRun,
  type ScheduledTask,
  type ScheduleInboxItem,
} from '@larkspan/core/schedule/records.ts'
import { say } from '../../../base/say.ts'

/**
 * Field names are the record's own; columnOf turns them into column names. `satisfies` stops the
 * build when a field of the record is missing here or one too many. A column added here reaches
 * existing files only if LATER_FIELDS names it too, because CREATE TABLE IF NOT EXISTS leaves an
 * existing table as it is.
 */
const TASK_COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  name: 'TEXT NOT NULL',
  prompt: 'TEXT NOT NULL',
  scheduleKind: 'TEXT NOT NULL',
  cronExpr: 'TEXT',
  runAtMs: 'INTEGER',
  backoffStepsMs: 'TEXT',
  timezone: 'TEXT NOT NULL',
  workspacePath: 'TEXT NOT NULL',
  projectPath: 'TEXT',
  fqbn: 'TEXT',
  port: 'TEXT',
  model: 'TEXT NOT NULL',
  execPath: 'TEXT NOT NULL',
  account: 'TEXT',
  createdBy: 'TEXT NOT NULL',
  createdFromSession: 'TEXT',
  permissionMode: "TEXT NOT NULL DEFAULT 'readonly'",
  isolateWrite: 'INTEGER NOT NULL DEFAULT 0',
  maxCreditsPerRun: 'REAL NOT NULL',
  maxToolCallsPerRun: 'INTEGER NOT NULL DEFAULT 50',
  maxWallMsPerRun: 'INTEGER NOT NULL DEFAULT 1800000',
  dailyCreditCap: 'REAL',
  notifyOn: "TEXT NOT NULL DEFAULT 'failure'",
  enabled: 'INTEGER NOT NULL DEFAULT 1',
  pausedReason: 'TEXT',
  maxRuns: 'INTEGER',
  runCount: 'INTEGER NOT NULL DEFAULT 0',
  expireAtMs: 'INTEGER',
  consecutiveFailures: 'INTEGER NOT NULL DEFAULT 0',
  nextRunAtMs: 'INTEGER',
  lastRunAtMs: 'INTEGER',
  createdAtMs: 'INTEGER NOT NULL',
  updatedAtMs: 'INTEGER NOT NULL',
  triggerKind: "TEXT NOT NULL DEFAULT 'time'",
  triggerSpec: 'TEXT',
  waitingEvent: 'TEXT',
  command: 'TEXT',
} satisfies Record<keyof ScheduledTask, string>

/**
 * `patch` is no field of ScheduledRun, so it is allowed for by name. A null `slotUtcMs` stands for
 * a run without a slot; SQLite counts nulls as distinct, so uq_run_slot lets a task have many of
 * them.
 */
const RUN_COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  taskId: 'TEXT NOT NULL',
  state: 'TEXT NOT NULL',
  slotUtcMs: 'INTEGER',
  event: 'TEXT',
  startedAtMs: 'INTEGER',
  finishedAtMs: 'INTEGER',
  skipReason: 'TEXT',
  ownerBootId: 'TEXT',
  leaseExpiresMs: 'INTEGER',
  lastProgressMs: 'INTEGER',
  attempt: 'INTEGER NOT NULL DEFAULT 1',
  creditsUsed: 'REAL NOT NULL DEFAULT 0',
  tokensIn: 'INTEGER',
  tokensOut: 'INTEGER',
  sessionId: 'TEXT',
  summary: 'TEXT',
  error: 'TEXT',
  logPath: 'TEXT',
  patch: 'TEXT',
  patchAppliedAtMs: 'INTEGER',
} satisfies Record<keyof ScheduledRun | 'patch', string>

const INBOX_COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  runId: 'TEXT NOT NULL',
  taskId: 'TEXT NOT NULL',
  kind: 'TEXT NOT NULL',
  title: 'TEXT NOT NULL',
  body: 'TEXT',
  stale: 'INTEGER NOT NULL DEFAULT 0',
  readAtMs: 'INTEGER',
  archivedAtMs: 'INTEGER',
  createdAtMs: 'INTEGER NOT NULL',
} satisfies Record<keyof ScheduleInboxItem, string>

const TABLES: Record<Table, Record<string, string>> = {
  scheduled_tasks: TASK_COLUMNS,
  scheduled_task_runs: RUN_COLUMNS,
  schedule_inbox: INBOX_COLUMNS,
}
export type Table = 'scheduled_tasks' | 'scheduled_task_runs' | 'schedule_inbox'

/** What files of earlier versions lack. */
const LATER_FIELDS: [Table, string[]][] = [
  ['scheduled_task_runs', ['patch', 'patchAppliedAtMs', 'event']],
  ['scheduled_tasks', ['triggerKind', 'triggerSpec', 'command', 'account', 'waitingEvent']],
]

/** The index and the claim of a slot use this one text, so they cannot disagree. */
export const OCCUPYING_PREDICATE = `state NOT IN (${NON_OCCUPYING_STATES.map((state) => `'${state}'`).join(', ')})`

/** What runs are ordered by. Their index serves only a query that says it in the same words. */
export const RUN_TIME = 'COALESCE(started_at_ms, finished_at_ms, 0)'

/**
 * `patchAppliedAtMs` becomes `patch_applied_at_ms`. Renaming a field therefore renames its column,
 * which files already written do not follow.
 */
export const columnOf = (field: string): string => field.replace(/[A-Z]/g, (big) => `_${big.toLowerCase()}`)

/** The beginning of a query whose rows are the table's records. */
export function selectFrom(table: Table): string {
  // The patch stays out of run records and is read on its own by getRunPatch, so listing runs does
  // not load it.
  const fields = Object.keys(TABLES[table]).filter((field) => field !== 'patch')
  return `SELECT ${fields.map((field) => `${columnOf(field)} AS ${field}`).join(', ')} FROM ${table}`
}

/**
 * Every statement has IF NOT EXISTS, so it can meet a file that is already filled, but it never
 * corrects a table or index that differs. That is left to addLaterColumns and findSchemaFault. The
 * first of them comes later in the opening, so no index here may name a column from LATER_FIELDS:
 * an older file would not have it yet.
 */
export const SCHEMA = `
  ${Object.entries(TABLES).map(tableDefinition).join('\n')}
  CREATE TABLE IF NOT EXISTS schedule_meta (key TEXT PRIMARY KEY, value TEXT);
  CREATE INDEX IF NOT EXISTS idx_st_due ON scheduled_tasks (enabled, next_run_at_ms);
  CREATE UNIQUE INDEX IF NOT EXISTS uq_run_slot ON scheduled_task_runs (task_id, slot_utc_ms) WHERE ${OCCUPYING_PREDICATE};
  CREATE INDEX IF NOT EXISTS idx_str_task ON scheduled_task_runs (task_id, started_at_ms DESC);
  CREATE INDEX IF NOT EXISTS idx_str_newest ON scheduled_task_runs (task_id, ${RUN_TIME});
  CREATE INDEX IF NOT EXISTS idx_si_created ON schedule_inbox (archived_at_ms, created_at_ms DESC);`

/**
 * Does nothing for a column that is there, so it can follow every opening. SQLite adds a NOT NULL
 * column only with a default that is not null, and existing rows take that default: tasks without
 * `trigger_kind` get 'time'.
 */
export function addLaterColumns(database: DatabaseSync): void {
  for (const [table, fields] of LATER_FIELDS)
    for (const field of fields.filter((field) => !hasColumn(database, table, columnOf(field))))
      database.exec(`ALTER TABLE ${table} ADD COLUMN ${columnOf(field)} ${TABLES[table][field]}`)
}

/** Nothing for a sound file. */
export function findSchemaFault(database: DatabaseSync): string | undefined {
  const lacking = ['state', 'slot_utc_ms', 'attempt'].find(
    (column) => !hasColumn(database, 'scheduled_task_runs', column),
  )
  if (lacking) return say('scheduleStore.noColumn', { column: lacking })

  // SQLite keeps the text of the CREATE statement, so the checks below can read the index's
  // condition from it.
  const index = database
    .prepare("SELECT sql FROM sqlite_master WHERE type = 'index' AND name = 'uq_run_slot'")
    .get()?.sql
  if (typeof index !== 'string') return say('scheduleStore.noIndex')
  if (!/UNIQUE/i.test(index)) return say('scheduleStore.notUnique')
  // Without a condition even a suspended run would hold its slot, and the insert of another run
  // for that slot would fail.
  if (!/\bWHERE\b/i.test(index)) return say('scheduleStore.noWhere')
  // The quotes belong to the search, so a state is not found inside a longer name.
  const omitted = NON_OCCUPYING_STATES.find((state) => !index.includes(`'${state}'`))
  return omitted && say('scheduleStore.omits', { omitted })
}

function tableDefinition([table, columns]: [string, Record<string, string>]): string {
  const definitions = Object.entries(columns).map(([field, type]) => `${columnOf(field)} ${type}`)
  return `CREATE TABLE IF NOT EXISTS ${table} (${definitions.join(', ')});`
}

function hasColumn(database: DatabaseSync, table: Table, column: string): boolean {
  return (
    database.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined
  )
}
