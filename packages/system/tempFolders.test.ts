import { mkdirSync, readdirSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeTempFolder, removeOrphans } from './tempFolders.ts'
import { tempFolder } from './testing/tempFolder.ts'

test('only what an earlier process of the same data folder has left is removed', async () => {
  const temp = tempFolder({ 'unpacked-0123456789ab-x/': '' })
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, temp)
  onTestFinished(() => void vi.unstubAllEnvs())
  const [left, inUse, other] = [
    await makeTempFolder('unpacked'),
    await makeTempFolder('unpacked'),
    await makeTempFolder('copy'),
  ]
  mkdirSync(join(left, 'a'))
  for (const old of [left, other, join(temp, 'unpacked-0123456789ab-x')]) utimesSync(old, 1, 1)
  await removeOrphans('copy')
  expect(readdirSync(temp).sort()).toEqual(
    ['unpacked-0123456789ab-x', ...[inUse, other].map((path) => basename(path))].sort(),
  )
})
