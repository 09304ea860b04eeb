import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openDatabase } from './database.ts'
import { tempFolder } from './testing/tempFolder.ts'

test('nothing of a deleted text stays on the disk', () => {
  const path = join(tempFolder(), 'chats.db')
  const database = openDatabase(path, 'CREATE TABLE chats (content TEXT)')
  database.exec("INSERT INTO chats VALUES ('my password')")
  database.exec('DELETE FROM chats')
  database.close()
  expect(readFileSync(path, 'latin1')).not.toContain('password')
})
