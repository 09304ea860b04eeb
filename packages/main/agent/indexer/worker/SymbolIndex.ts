/** The database of definitions: a row for each, by project and file. */
import { join } from 'node:path'
import type { DatabaseSync, StatementSync } from 'node:sqlite'
import type { SymbolHit } from '@larkspan/core/types/indexer.ts'
import { inTransaction } from '@larkspan/system/database.ts'
import { boundedArg } from '../../../base/tools/boundedArg.ts'
import type { SymbolSearchOptions } from '../protocol.ts'
import { containing, firstOfEach, fullTextSchema, matchExpression, openIndex, tokensOf } from './fullText.ts'

const DEFAULT_HITS = 20

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS code_symbols (
    id INTEGER PRIMARY KEY AUTOINCREMENT, project_path TEXT NOT NULL, file_path TEXT NOT NULL, line INTEGER NOT NULL,
    kind TEXT NOT NULL, name TEXT NOT NULL, qualifier TEXT NOT NULL DEFAULT '', content_hash TEXT NOT NULL);
  CREATE UNIQUE INDEX IF NOT EXISTS idx_cs_dedup ON code_symbols (project_path, file_path, line, kind, name);
  CREATE INDEX IF NOT EXISTS idx_cs_file ON code_symbols (project_path, file_path);
  ${fullTextSchema('code_symbols', ['name', 'qualifier'])}`

export type Definition = Omit<SymbolHit, 'filePath'>

export class SymbolIndex {
  readonly #db: DatabaseSync
  readonly #deleteFile: StatementSync
  readonly #insert: StatementSync

  constructor(dataFolder: string) {
    this.#db = openIndex(join(dataFolder, 'code-symbols.db'), SCHEMA)
    this.#deleteFile = this.#db.prepare('DELETE FROM code_symbols WHERE project_path = ? AND file_path = ?')
    this.#insert = this.#db.prepare(`
      INSERT OR IGNORE INTO code_symbols (project_path, file_path, line, kind, name, content_hash)
      VALUES (?, ?, ?, ?, ?, ?)`)
  }

  replaceFile(root: string, filePath: string, definitions: Definition[]): void {
    inTransaction(this.#db, () => {
      this.#deleteFile.run(root, filePath)
      for (const { line, kind, name } of definitions)
        this.#insert.run(root, filePath, line, kind, name, `${name}@${line}`)
    })
  }

  hasProject(root: string): boolean {
    return (
      this.#db.prepare('SELECT 1 FROM code_symbols WHERE project_path = ? LIMIT 1').get(root) !== undefined
    )
  }

  filesOf(root: string): string[] {
    const files = this.#db.prepare('SELECT DISTINCT file_path FROM code_symbols WHERE project_path = ?')
    return files.all(root).map(({ file_path }) => String(file_path))
  }

  /** Names that contain every word of the query, in either case; the best first. */
  search(root: string, query: string, { limit, onePerFile }: SymbolSearchOptions = {}): SymbolHit[] {
    const { all, long, short } = tokensOf(query)
    if (all.length === 0) return []
    const { sql, values } = containing('s.name', short)
    const select = 'SELECT file_path AS filePath, line, kind, s.name'
    const rows =
      long.length > 0
        ? this.#db
            .prepare(`${select} FROM code_symbols_fts(?) fts CROSS JOIN code_symbols s ON s.id = fts.rowid
                      WHERE project_path = ? AND ${sql} ORDER BY fts.rank`)
            .iterate(matchExpression(long, 'AND'), root, ...values)
        : this.#db
            .prepare(
              `${select} FROM code_symbols s WHERE project_path = ? AND ${sql} ORDER BY file_path, line`,
            )
            .iterate(root, ...values)
    const hits = rows as Iterable<unknown> as Iterable<SymbolHit>
    const keyOf = (hit: SymbolHit) => (onePerFile ? hit.filePath : hit)
    return firstOfEach(hits, keyOf, boundedArg(limit, DEFAULT_HITS, 1, Infinity))
  }
}
