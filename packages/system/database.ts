/** SQLite files: opening one with its schema, and changing it all or not at all. */
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'

/** SQLite's numbers for a file that is malformed, and for one that is no database. */
const DAMAGED = [11, 26]

/** Makes the file when it is missing. Throws for a damaged one, which only its first statement reveals. */
export function openDatabase(path: string, schema: string): DatabaseSync {
  mkdirSync(dirname(path), { recursive: true })
  const database = new (process.getBuiltinModule('node:sqlite').DatabaseSync)(path)
  try {
    database.exec('PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA secure_delete = ON')
    inTransaction(database, () => database.exec(schema))
    return database
  } catch (error) {
    database.close()
    throw error
  }
}

/**
 * For a file that nothing can make again: a damaged one is set aside, and a new one begun. `backup` is then where the old
 * one lies. Throws, and leaves the file, when something else is in the way.
 */
export function openOrBeginAnew(path: string, schema: string): { database: DatabaseSync; backup?: string } {
  const sound = openSound(path, schema)
  if (sound) return { database: sound }
  const backup = `${path}.corrupt-${Date.now()}`
  setDatabaseAside(path, backup)
  return { database: openDatabase(path, schema), backup }
}

/** With what it has written apart and not yet taken in. */
export function setDatabaseAside(path: string, backup: string): void {
  for (const suffix of ['', '-wal', '-shm'])
    if (existsSync(path + suffix)) renameSync(path + suffix, backup + suffix)
}

/** Nothing for a damaged file, wherever in it the damage is. */
function openSound(path: string, schema: string): DatabaseSync | undefined {
  let database: DatabaseSync | undefined
  let isSound = false
  try {
    database = openDatabase(path, schema)
    isSound = database.prepare('PRAGMA quick_check(1)').get()?.quick_check === 'ok'
  } catch (error) {
    const isDamaged = DAMAGED.includes(Number(fieldsOf(error).errcode) & 0xff)
    if (!isDamaged) throw error
  } finally {
    if (!isSound) database?.close()
  }
  return isSound ? database : undefined
}

/** What `work` throws is passed on after its changes have been taken back. */
export function inTransaction<T>(database: DatabaseSync, work: () => T): T {
  database.exec('BEGIN')
  try {
    const result = work()
    database.exec('COMMIT')
    return result
  } catch (error) {
    // After some failures, a full disk among them, SQLite has rolled back by itself.
    if (database.isTransaction) database.exec('ROLLBACK')
    throw error
  }
}
