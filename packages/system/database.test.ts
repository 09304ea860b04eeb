import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openDatabase, openOrBeginAnew } from './database.ts'
import { tempFolder } from './testing/tempFolder.ts'

test('nothing of a deleted text stays on the disk', () => {
  const path = join(tempFolder(), 'chats.db')
  const database = openDatabase(path, 'CREATE TABLE chats (content TEXT)')
  database.exec("INSERT INTO chats VALUES ('my password')")
  database.exec('DELETE FROM chats')
  database.close()
  expect(readFileSync(path, 'latin1')).not.toContain('password')
})

test('damage inside a file is found before anything is looked up there', () => {
  const path = join(tempFolder(), 'tasks.db')
  const schema = 'CREATE TABLE IF NOT EXISTS tasks (prompt TEXT)'
  openDatabase(path, schema).close()
  expect(openOrBeginAnew(path, schema).backup).toBeUndefined()
  const firstPage = readFileSync(path).subarray(0, 4096)
  writeFileSync(path, Buffer.concat([firstPage, Buffer.alloc(4096, 'n')]))
  const { database, backup } = openOrBeginAnew(path, schema)
  database.exec("INSERT INTO tasks VALUES ('Look.')")
  expect(readFileSync(backup!).subarray(0, 4096)).toEqual(firstPage)
})
