/** The two tables of saved chats, and the writes to them. Each expects to run inside a transaction. */
import type { DatabaseSync } from 'node:sqlite'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import type { ChatSessionRecord, SessionRevisionOp } from '@larkspan/core/types/conversation.ts'

export const SCHEMA = `
  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT '', mode TEXT, model_id TEXT,
    project_path TEXT, project_type TEXT, plan TEXT, ts INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS session_message (
    id INTEGER PRIMARY KEY AUTOINCREMENT, session_id TEXT NOT NULL, seq INTEGER NOT NULL,
    role TEXT NOT NULL, content TEXT NOT NULL, display TEXT, ts INTEGER NOT NULL);
  CREATE UNIQUE INDEX IF NOT EXISTS idx_sm_session_seq ON session_message (session_id, seq);
  CREATE INDEX IF NOT EXISTS idx_sm_session ON session_message (session_id);`

export type SessionRow = { id: string; title: string; ts: number } & Record<
  'mode' | 'model_id' | 'project_path' | 'project_type' | 'plan',
  string | null
>

/** The first `known` messages stand there already. */
export function replaceSession(
  db: DatabaseSync,
  id: string,
  record: Partial<ChatSessionRecord<unknown>>,
  known = 0,
): void {
  const { title = '', messages = [], mode, modelId, projectPath, projectType, plan } = record
  const ts = record.timestamp || Date.now()
  const optional = [mode, modelId, projectPath, projectType, plan ? JSON.stringify(plan) : null]
  db.prepare(
    `INSERT OR REPLACE INTO sessions (id, title, mode, model_id, project_path, project_type, plan, ts)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(id, title, ...optional.map((value) => value || null), ts)
  db.prepare('DELETE FROM session_message WHERE session_id = ? AND seq >= ?').run(id, messages.length)
  putMessages(db, id, known, messages.slice(known), ts)
}

export function applyRevision(db: DatabaseSync, id: string, op: SessionRevisionOp): void {
  if (op.type === 'replace_all') {
    replaceSession(db, id, { ...op.meta, messages: op.messages })
  } else if (op.type === 'delete_range') {
    const remove = db.prepare('DELETE FROM session_message WHERE session_id = ? AND seq BETWEEN ? AND ?')
    remove.run(id, op.fromSeq, op.toSeq ?? op.fromSeq)
  } else if (op.type === 'insert') {
    const atSeq = Math.max(-1, op.atSeq)
    const move = db.prepare(
      'UPDATE session_message SET seq = -1 - (seq + ?) WHERE session_id = ? AND seq > ?',
    )
    move.run(op.messages.length, id, atSeq)
    finishMove(db, id)
    putMessages(db, id, atSeq + 1, op.messages, Date.now())
  } else if (op.type === 'update') {
    db.prepare(
      'UPDATE session_message SET role = ?, content = ?, display = ?, ts = ? WHERE session_id = ? AND seq = ?',
    ).run(...columnsOf(op.message, Date.now()), id, op.seq)
  }
}

/** Closes the gaps in a chat's numbering. */
export function renumber(db: DatabaseSync, id: string): void {
  db.prepare(
    `UPDATE session_message SET seq = -numbered.place
     FROM (SELECT id, ROW_NUMBER() OVER (ORDER BY seq) AS place FROM session_message WHERE session_id = ?) numbered
     WHERE session_message.id = numbered.id AND seq <> numbered.place - 1`,
  ).run(id)
  finishMove(db, id)
}

/** The unique index is tested row by row, so a message that moves to `seq` first waits at `-1 - seq`. */
function finishMove(db: DatabaseSync, id: string): void {
  db.prepare('UPDATE session_message SET seq = -1 - seq WHERE session_id = ? AND seq < 0').run(id)
}

/** A chat is saved whole and often, so what stands there already is not written again. */
function putMessages(db: DatabaseSync, id: string, firstSeq: number, messages: unknown[], ts: number): void {
  const insert = db.prepare(
    `INSERT INTO session_message (session_id, seq, role, content, display, ts) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT (session_id, seq) DO UPDATE
     SET role = excluded.role, content = excluded.content, display = excluded.display, ts = excluded.ts
     WHERE display IS NOT excluded.display`,
  )
  for (const [index, message] of messages.entries())
    insert.run(id, firstSeq + index, ...columnsOf(message, ts))
}

function columnsOf(message: unknown, fallbackTs: number) {
  const fields = fieldsOf(message)
  const ts = (typeof fields.ts === 'number' && fields.ts) || fallbackTs
  return [String(fields.role ?? ''), String(fields.content ?? ''), JSON.stringify(fields), ts]
}
