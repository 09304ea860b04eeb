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
  const [there, gone] = ['there', 'gone'].map((name) => {
    const project = tempFolder({ 'main.cpp': name })
    const folder = new ProjectDatabase(project, '').write()
    utimesSync(folder, 0, 0)
    return { project, name: basename(folder) }
  })
  const away = new ProjectDatabase('//server/share/Blink', '').write()
  utimesSync(away, 0, 0)
  renameSync(gone!.project, join(there!.project, 'moved'))
  await removeStaleDatabases()
  expect(readdirSync(databasesFolder())).toEqual([basename(away), there!.name])
})
