/** The database of chat texts, kept only to be searched; the chats themselves are saved elsewhere. */
import { hash } from 'node:crypto'
import { join } from 'node:path'
import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { isScheduledSessionId } from '@larkspan/core/agent/sessionIds.ts'
import type { SessionSearchHit } from '@larkspan/core/types/indexer.ts'
import { inTransaction } from '@larkspan/system/database.ts'
import { boundedArg } from '../../../base/tools/boundedArg.ts'
import type { IndexedMessage, LeftMessage, SessionSearchOptions } from '../protocol.ts'
import { buildSnippet } from './buildSnippet.ts'
import {
  containing,
  firstOfEach,
  fullTextSchema,
  matchExpression,
  openIndex,
  tokensOf,
  trigramsOf,
} from './fullText.ts'

const MAX_PIECES = 24
const MAX_FUZZY_ROWS = 200

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS messages (
    id INTEGER PRIMARY KEY AUTOINCREMENT, session_id TEXT NOT NULL, project_path TEXT NOT NULL DEFAULT '',
    role TEXT NOT NULL DEFAULT '', content TEXT NOT NULL, ts INTEGER NOT NULL, content_hash TEXT NOT NULL,
    message_id TEXT NOT NULL DEFAULT '');
  CREATE UNIQUE INDEX IF NOT EXISTS idx_messages_dedup ON messages (session_id, role, content_hash, ts);
  CREATE INDEX IF NOT EXISTS idx_messages_session ON messages (session_id, ts);
  CREATE INDEX IF NOT EXISTS idx_messages_ts ON messages (ts);
  CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT);
  ${fullTextSchema('messages', ['content'])}`

const SELECT = 'SELECT session_id AS sessionId, project_path AS projectPath, role, m.content, ts'
const FULL_TEXT = 'messages_fts(?) fts CROSS JOIN messages m ON m.id = fts.rowid'

export class ChatIndex {
  readonly #db: DatabaseSync

  constructor(dataFolder: string) {
    this.#db = openIndex(join(dataFolder, 'session-search.db'), SCHEMA)
    const columns = this.#db.prepare('PRAGMA table_info(messages)').all()
    if (!columns.some(({ name }) => name === 'message_id')) this.#addMessageIds()
  }

  /** Blank texts are left out, and so is one that the chat already has at the same time. */
  add(messages: IndexedMessage[]): void {
    const insert = this.#db.prepare(`
      INSERT OR IGNORE INTO messages (session_id, project_path, role, content, ts, content_hash, message_id)
      VALUES (?, ?, ?, ?, ?, ?, ?)`)
    inTransaction(this.#db, () => {
      for (const { sessionId, projectPath, role, content, ts, messageId = '' } of messages) {
        const text = content.trim()
        if (text) insert.run(sessionId || 'anon', projectPath, role, text, ts, hash('sha1', text), messageId)
      }
    })
  }

  deleteSession(sessionId: string): void {
    this.#db.prepare('DELETE FROM messages WHERE session_id = ?').run(sessionId)
  }

  /** Takes out what belongs to messages that have left the chat. It can be put back until the program ends. */
  moveMessages(sessionId: string, left: LeftMessage[], returned: string[]): void {
    // Of what has left a chat, nothing is to stay on the disk.
    this.#db.exec(`
      PRAGMA temp_store = MEMORY;
      CREATE TEMP TABLE IF NOT EXISTS left_messages AS SELECT * FROM messages WHERE FALSE`)
    const move = (from: string, to: string, id: string) => {
      const rows = `FROM ${from} WHERE session_id = ? AND message_id = ?`
      this.#db.prepare(`INSERT INTO ${to} SELECT * ${rows}`).run(sessionId, id)
      this.#db.prepare(`DELETE ${rows}`).run(sessionId, id)
    }
    inTransaction(this.#db, () => {
      for (const message of left) {
        this.#nameRows(sessionId, message)
        move('messages', 'left_messages', message.id)
      }
      for (const id of returned) move('left_messages', 'messages', id)
    })
  }

  /** What came from the old log, or stood there without ids, is found by its text, and with a request goes its answer. */
  #nameRows(sessionId: string, { id, role, content }: LeftMessage): void {
    const ofSession = 'FROM messages WHERE session_id = :sessionId'
    this.#db
      .prepare(`
        WITH own AS (SELECT max(id) AS first ${ofSession} AND message_id = '' AND role = :role AND content_hash = :text)
        UPDATE messages SET message_id = :id
        WHERE session_id = :sessionId AND message_id = '' AND id >= (SELECT first FROM own) AND id < ifnull(
          (SELECT min(id) ${ofSession} AND role = 'user' AND id > (SELECT first FROM own)), 9e18)`)
      .run({ sessionId, id, role, text: hash('sha1', content.trim()) })
  }

  hasSession(sessionId: string): boolean {
    return (
      this.#db.prepare('SELECT 1 FROM messages WHERE session_id = ? LIMIT 1').get(sessionId) !== undefined
    )
  }

  /** Does the work unless it has once been done to its end for this database. */
  once(key: string, work: () => void): void {
    if (this.#db.prepare(`SELECT 1 FROM meta WHERE key = ? AND value = '1'`).get(key)) return
    work()
    this.#db.prepare(`INSERT OR REPLACE INTO meta VALUES (?, '1')`).run(key)
  }

  newestOf(sessionId: string, limit?: number): SessionSearchHit[] {
    const newest = 'messages m WHERE session_id = ? ORDER BY id DESC LIMIT ?'
    return [...this.#select(newest, sessionId, boundedArg(limit, 30, 1, 100))]
      .reverse()
      .map((row) => hitOf(row, []))
  }

  /** Asks for less and less until something is found: all the words, any of them, pieces of them. */
  search(query: string, { limit, projectPath = '', excludeSessionId = '' }: SessionSearchOptions) {
    const { all, long, short } = tokensOf(query)
    const where = `WHERE ? IN ('', project_path) AND session_id <> ?`
    const scope = [projectPath, excludeSessionId]

    const best = (joiner: 'AND' | 'OR', alsoContaining: string[]) => {
      const { sql, values } = containing('m.content', alsoContaining)
      // Words that stand together as they were typed rank higher.
      const match = `${matchExpression([all.join(' ')], 'OR')} OR (${matchExpression(long, joiner)})`
      return this.#select(`${FULL_TEXT} ${where} AND ${sql} ORDER BY fts.rank`, match, ...scope, ...values)
    }
    const newest = (joiner: 'AND' | 'OR') => {
      const { sql, values } = containing('m.content', short, joiner)
      return this.#select(`messages m ${where} AND ${sql} ORDER BY ts DESC`, ...scope, ...values)
    }
    const pieces = piecesOf(all)
    const fuzzy = () => {
      const anyPiece = `${FULL_TEXT} ${where} ORDER BY ts DESC LIMIT ${MAX_FUZZY_ROWS}`
      return rankByPieces(this.#select(anyPiece, matchExpression(pieces, 'OR'), ...scope), pieces)
    }

    const attempts: [applies: boolean, find: () => Iterable<IndexedMessage>][] = [
      [long.length > 0, () => best('AND', short)],
      [long.length > 0 && all.length > 1, () => best('OR', [])],
      [short.length > 0, () => newest('AND')],
      [short.length > 1, () => newest('OR')],
      [pieces.length > 0, fuzzy],
    ]
    for (const [applies, find] of attempts) {
      const rows = applies
        ? firstOfEach(find(), ({ sessionId }) => sessionId, boundedArg(limit, 5, 1, Infinity))
        : []
      if (rows.length > 0) return rows.map((row) => hitOf(row, all))
    }
    return []
  }

  /** A file without them also holds the chats of scheduled runs, which would bury what a search is for. */
  #addMessageIds(): void {
    inTransaction(this.#db, () => {
      this.#db.exec(`ALTER TABLE messages ADD COLUMN message_id TEXT NOT NULL DEFAULT ''`)
      const ids = this.#db.prepare('SELECT DISTINCT session_id AS id FROM messages').all()
      for (const { id } of ids) if (isScheduledSessionId(String(id))) this.deleteSession(String(id))
    })
  }

  #select(from: string, ...values: SQLInputValue[]): Iterable<IndexedMessage> {
    const rows: Iterable<unknown> = this.#db.prepare(`${SELECT} FROM ${from}`).iterate(...values)
    return rows as Iterable<IndexedMessage>
  }
}

/** A Chinese sentence is one long token, which rarely stands anywhere as a whole. */
function piecesOf(tokens: string[]): string[] {
  const sentences = tokens.filter((token) => token.length > 8 && /[\u4E00-\u9FFF]/.test(token))
  return [...new Set(sentences.flatMap(trigramsOf))].slice(0, MAX_PIECES)
}

/** One piece in common is chance. */
function rankByPieces(rows: Iterable<IndexedMessage>, pieces: string[]): IndexedMessage[] {
  return Array.from(rows, (row) => ({
    row,
    count: pieces.filter((piece) => row.content.includes(piece)).length,
  }))
    .filter(({ count }) => count >= Math.min(2, pieces.length))
    .sort((a, b) => b.count - a.count)
    .map(({ row }) => row)
}

const hitOf = (row: IndexedMessage, tokens: string[]): SessionSearchHit => ({
  ...row,
  snippet: buildSnippet(row.content, tokens),
})
