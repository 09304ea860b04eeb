import { readdirSync, renameSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { freshProfile } from '../plugins/testing/freshProfile.ts'
import { databasesFolder, ProjectDatabase } from './ProjectDatabase.ts'
import { removeStaleDatabases } from './removeStaleDatabases.ts'

vi.mock('@larkspan/system/networkPaths.ts', () => ({ isOnNetwork: (path: string) => path.startsWith('//') }))

test('only what was kept for a project that is gone is removed, and nothing of one that may be out of reach', async () => {
  freshProfile()
  const [there, gone] = [tempFolder({ 'main.cpp': '' }), tempFolder({ 'main.cpp': '' })]
  const [ofThere, , ofAway] = await Promise.all([there, gone, '//server/share/Blink'].map(writeOldDatabase))
  renameSync(gone, join(there, 'moved'))
  await removeStaleDatabases()
  expect(readdirSync(databasesFolder())).toEqual([ofAway, ofThere])
})

async function writeOldDatabase(project: string): Promise<string> {
  const database = new ProjectDatabase(project, '')
  await database.write()
  utimesSync(database.folder, 0, 0)
  return basename(database.folder)
}
