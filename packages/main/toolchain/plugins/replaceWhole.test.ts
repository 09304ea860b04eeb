import { mkdirSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { finishReplacements, replaceWhole } from './replaceWhole.ts'

test('after a kill in mid-update every plugin has a whole version, and nothing else is left', async () => {
  const folder = tempFolder({
    '.lamp.0000000a.old/v1': '',
    '.lamp.0000000b.tmp/v2': '',
    '.pump.0000000c.old/v1': '',
    'pump/v2': '',
  })
  await finishReplacements(folder)
  expect(readdirSync(folder, { recursive: true }).sort()).toEqual(['lamp', 'lamp/v1', 'pump', 'pump/v2'])
})

test('the new version is noted before the old one is deleted', async () => {
  const folder = tempFolder({ 'lamp/v1': '' })
  const make = async (staged: string) => void mkdirSync(join(staged, 'v2'), { recursive: true })
  let found: string[] = []
  await replaceWhole(join(folder, 'lamp'), make, () => {
    found = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => basename(path))
  })
  expect(found).toEqual(expect.arrayContaining(['v1', 'v2']))
})
