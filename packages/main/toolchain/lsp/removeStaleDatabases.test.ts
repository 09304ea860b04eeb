import { readdirSync, renameSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { freshProfile } from '../plugins/testing/freshProfile.ts'
import { databasesFolder, ProjectDatabase } from './ProjectDatabase.ts'
import { removeStaleDatabases } from './removeStaleDatabases.ts'

test('only what was kept for a project that is gone is removed', async () => {
  freshProfile()
  const [there, gone] = ['there', 'gone'].map((name) => {
    const project = tempFolder({ 'main.cpp': name })
    const folder = new ProjectDatabase(project, '').write()
    utimesSync(folder, 0, 0)
    return { project, name: basename(folder) }
  })
  renameSync(gone!.project, join(there!.project, 'moved'))
  await removeStaleDatabases()
  expect(readdirSync(databasesFolder())).toEqual([there!.name])
})
