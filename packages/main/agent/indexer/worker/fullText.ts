/** What the two indexes share: a file that can be built again, and the words of a search as SQL takes them. */
import type { DatabaseSync } from 'node:sqlite'
import { errorText } from '@larkspan/core/result.ts'
import { openDatabase, setDatabaseAside } from '@larkspan/system/database.ts'

/** The full-text tables know sequences of three characters, and nothing shorter. */
const TRIGRAM = 3

/** Sets a damaged file aside and begins anew, once. */
export function openIndex(path: string, schema: string): DatabaseSync {
  let database: DatabaseSync
  try {
    database = openDatabase(path, schema)
  } catch (error) {
    console.warn(`[indexer] ${path} 无法打开，重建:`, errorText(error))
    setDatabaseAside(path, `${path}.corrupt`)
    database = openDatabase(path, schema)
  }
  // No wait for the disk after each file: a power cut may cost the last rows, but never the database.
  database.exec('PRAGMA synchronous = NORMAL')
  return database
}

/** A trigram table over columns of `table`, and the triggers that keep it in step. */
export function fullTextSchema(table: string, columns: string[]): string {
  const valuesOf = (row: string) => ['id', ...columns].map((column) => `${row}.${column}`)
  return `
    CREATE VIRTUAL TABLE IF NOT EXISTS ${table}_fts
      USING fts5(${columns}, content = '${table}', content_rowid = 'id', tokenize = 'trigram');
    CREATE TRIGGER IF NOT EXISTS ${table}_ai AFTER INSERT ON ${table} BEGIN
      INSERT INTO ${table}_fts (rowid, ${columns}) VALUES (${valuesOf('new')});
    END;
    CREATE TRIGGER IF NOT EXISTS ${table}_ad AFTER DELETE ON ${table} BEGIN
      INSERT INTO ${table}_fts (${table}_fts, rowid, ${columns}) VALUES ('delete', ${valuesOf('old')});
    END;`
}

/** Long tokens are for the full-text table, short ones for LIKE. */
export function tokensOf(query: string): Record<'all' | 'long' | 'short', string[]> {
  const all: string[] = query.match(/[^\s\0]+/g) ?? []
  const isLong = (token: string) => [...token].length >= TRIGRAM
  return { all, long: all.filter(isLong), short: all.filter((token) => !isLong(token)) }
}

export const trigramsOf = (token: string): string[] =>
  [...token].map((_, start, all) => all.slice(start, start + TRIGRAM).join('')).slice(0, 1 - TRIGRAM)

export const matchExpression = (tokens: string[], joiner: 'AND' | 'OR'): string =>
  tokens.map((token) => `"${token.replaceAll('"', '""')}"`).join(` ${joiner} `)

/** The condition that the column contains the tokens, with the values of its parameters; no tokens always hold. */
export function containing(column: string, tokens: string[], joiner: 'AND' | 'OR' = 'AND') {
  return {
    sql: `(${tokens.map(() => `${column} LIKE ? ESCAPE '\\'`).join(` ${joiner} `) || 'TRUE'})`,
    values: tokens.map((token) => `%${token.replace(/[\\%_]/g, '\\$&')}%`),
  }
}

/** The first row of each key. It stops reading at the limit, which a window function would not. */
export function firstOfEach<Row>(rows: Iterable<Row>, keyOf: (row: Row) => unknown, limit: number): Row[] {
  const firsts = new Map<unknown, Row>()
  for (const row of rows) {
    if (!firsts.has(keyOf(row))) firsts.set(keyOf(row), row)
    if (firsts.size === limit) break
  }
  return [...firsts.values()]
}
