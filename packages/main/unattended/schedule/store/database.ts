/**
 * The one connection to `schedule.db`. While it is closed, and when a statement fails, reads find nothing and writes
 * change nothing; only a transaction throws.
 */

import { join } from 'node:path'
import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite'
import { errorText } from '@larkspan/core/result.ts'
import { inTransaction, openOrBeginAnew } from '@larkspan/system/database.ts'
import { say } from '../../../base/say.ts'
import { timeId } from '../../timeId.ts'
import { addLaterColumns, columnOf, findSchemaFault, SCHEMA, type Table } from './schema.ts'

type Values = Record<string, SQLInputValue | undefined>

let database: DatabaseSync | undefined
/** Empty while it is open. */
let notReadyReason: string | undefined
const statements = new Map<string, StatementSync>()

export const scheduleStoreReady = (): boolean => database !== undefined
export const scheduleStoreNotReadyReason = (): string => notReadyReason ?? say('scheduleStore.notStarted')

/** Answers where the tasks lie that were lost to a damaged file, if there was one. */
export function initScheduleStore(userDataDir: string): string | undefined {
  if (database) return undefined
  try {
    const opened = openOrBeginAnew(join(userDataDir, 'schedule.db'), SCHEMA)
    database = opened.database
    addLaterColumns(database)
    const fault = findSchemaFault(database)
    if (fault) throw new Error(say('scheduleStore.faulty', { fault }))
    notReadyReason = ''
    return opened.backup
  } catch (error) {
    closeScheduleStore()
    notReadyReason = errorText(error)
    console.error('[schedule-store] 打开失败（定时任务禁用）:', notReadyReason)
    return undefined
  }
}

export function closeScheduleStore(): void {
  const open = database
  database = undefined
  statements.clear()
  open?.close()
}

export const rows = <Row>(sql: string, ...values: SQLInputValue[]): Row[] =>
  (execute(sql, (statement) => statement.all(...values)) ?? []) as Row[]

/** The one value that the query selects. */
export const scalar = <Value>(sql: string, ...values: SQLInputValue[]): Value | undefined =>
  Object.values(rows<Record<string, Value>>(sql, ...values)[0] ?? {})[0] ?? undefined

/** Answers how many rows it has changed. */
export const change = (sql: string, ...values: SQLInputValue[]): number =>
  Number(execute(sql, (statement) => statement.run(...values).changes) ?? 0)

/** Answers the new row's id. What the record leaves out gets its column's default. */
export function insert(table: Table, idPrefix: string, record: Values): string {
  const id = idPrefix + timeId(Date.now())
  const { columns, values } = given({ id, ...record })
  change(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    ...values,
  )
  return id
}

/** The keys of `record` become SQL: they come from a check or from code, never from outside. */
export function update(table: Table, id: string, record: Values, condition = 'TRUE'): boolean {
  const { columns, values } = given(record)
  const assignments = columns.map((column) => `${column} = ?`).join(', ')
  return change(`UPDATE ${table} SET ${assignments} WHERE id = ? AND ${condition}`, ...values, id) > 0
}

/** All of it or nothing. Inside another it is part of that one. */
export function transaction<T>(work: () => T): T {
  if (!database) throw new Error(say('scheduleStore.unavailable', { reason: scheduleStoreNotReadyReason() }))
  return database.isTransaction ? work() : inTransaction(database, work)
}

function execute<T>(sql: string, use: (statement: StatementSync) => T): T | undefined {
  if (!database) return undefined
  const { isTransaction } = database // a failure may end it
  try {
    if (!statements.has(sql)) statements.set(sql, database.prepare(sql))
    return use(statements.get(sql)!)
  } catch (error) {
    if (isTransaction) throw error
    console.warn('[schedule-store] A statement failed:', errorText(error))
    return undefined
  }
}

function given(record: Values): { columns: string[]; values: SQLInputValue[] } {
  const entries = Object.entries(record).filter(([, value]) => value !== undefined)
  return {
    columns: entries.map(([field]) => columnOf(field)),
    values: entries.map(([, value]) => value ?? null),
  }
}
