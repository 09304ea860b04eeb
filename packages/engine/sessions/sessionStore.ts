/**
 * The saved chats, in one database. One that cannot be opened is left as it is and the store stays off: writes then
 * do nothing and reads find nothing. Saving and revising throw when they fail, with nothing changed; the rest logs.
 */
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { countShared } from '@larkspan/core/agent/changedMessages.ts'
import { isScheduledSessionId } from '@larkspan/core/agent/sessionIds.ts'
import { fieldsOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type {
  ChatSessionRecord,
  ChatSessionSummary,
  SessionRevisionOp,
} from '@larkspan/core/types/conversation.ts'
import { inTransaction, openDatabase } from '@larkspan/system/database.ts'
import { applyRevision, renumber, replaceSession, SCHEMA, type SessionRow } from './sessionTables.ts'

const MAX_TITLE_CHARS = 200

let database: DatabaseSync | undefined
/** The last save, as long as nothing else has been written. A message is never changed in place; the list of them may grow. */
let latest: { id: string; messages: readonly unknown[] } | undefined

export function initSessionStore(dataFolder: string): void {
  try {
    database ??= openDatabase(join(dataFolder, 'session-index.db'), SCHEMA)
  } catch (error) {
    console.error('[session-store] 打开失败（降级 JSON）:', errorText(error))
  }
}

export const sessionStoreReady = (): boolean => database !== undefined

export function closeSessionStore(): void {
  tolerantly('关闭', (db) => db.close())
  database = latest = undefined
}

/** Replaces all that was saved under the record's id. */
export function saveSession(record: ChatSessionRecord<unknown>): void {
  const known = latest?.id === record.id ? countShared(latest.messages, record.messages) : 0
  change((db) => replaceSession(db, record.id, record, known))
  latest = database && { id: record.id, messages: [...record.messages] }
}

export function reviseSession(id: string, ops: readonly SessionRevisionOp[]): void {
  change((db) => {
    for (const op of ops) applyRevision(db, id, op)
    renumber(db, id)
  })
}

/** In no order, and without the chats of scheduled runs. */
export function loadSessionMeta(): ChatSessionSummary[] {
  const rows = tolerantly('列表', (db) => {
    const list = db.prepare(`
      SELECT id, title, project_path, project_type, ts,
        (SELECT COUNT(*) FROM session_message WHERE session_id = sessions.id) AS count
      FROM sessions`)
    return list.all() as (SessionRow & { count: number })[]
  })
  return (rows ?? [])
    .filter(({ id }) => !isScheduledSessionId(id))
    .map((row) => ({ ...describe(row), messageCount: row.count }))
}

export function loadSession(id: string): ChatSessionRecord | undefined {
  return tolerantly('读取', (db) => {
    const row = db.prepare('SELECT * FROM sessions WHERE id = ?').get(id) as SessionRow | undefined
    if (!row) return undefined
    const messages = db
      .prepare('SELECT role, content, display FROM session_message WHERE session_id = ? ORDER BY seq')
      .all(id)
      .map(({ role, content, display }) => ({
        ...fieldsOf(parseJson(String(display))),
        role: String(role),
        content: String(content),
      }))
    const { mode, model_id: modelId } = row
    const plan = parseJson(row.plan ?? '') ?? null
    // Only `saveSession` and `reviseSession` write here, so these are the records that they were given.
    return {
      ...describe(row),
      ...(mode && { mode }),
      ...(modelId && { modelId }),
      plan,
      messages,
    } as ChatSessionRecord
  })
}

/** The messages that hold this text, as they are stored. Nothing when they cannot be searched. */
export function findMessages(text: string): string[] | undefined {
  return tolerantly('查找', (db) => {
    const rows = db.prepare('SELECT display FROM session_message WHERE instr(display, ?) > 0')
    return rows.all(text).map(({ display }) => String(display))
  })
}

/** False for a blank title and for a chat that is not here. */
export function renameSession(id: string, title: string): boolean {
  const newTitle = cutText(title.trim(), MAX_TITLE_CHARS)
  if (!newTitle) return false
  const rename = (db: DatabaseSync) =>
    db.prepare('UPDATE sessions SET title = ? WHERE id = ?').run(newTitle, id)
  return Boolean(tolerantly('重命名', rename)?.changes)
}

export function deleteSessionStore(id: string): void {
  tolerantly('删除', () =>
    change((db) => {
      db.prepare('DELETE FROM session_message WHERE session_id = ?').run(id)
      db.prepare('DELETE FROM sessions WHERE id = ?').run(id)
    }),
  )
}

function describe({ id, title, ts, project_path, project_type }: SessionRow) {
  return {
    id,
    title,
    timestamp: ts,
    projectPath: project_path || null,
    projectType: project_type || null,
  }
}

function change(work: (db: DatabaseSync) => void): void {
  const db = database
  latest = undefined
  if (db) inTransaction(db, () => work(db))
}

function tolerantly<T>(what: string, work: (db: DatabaseSync) => T): T | undefined {
  try {
    return database && work(database)
  } catch (error) {
    console.warn(`[session-store] ${what}失败:`, errorText(error))
    return undefined
  }
}
