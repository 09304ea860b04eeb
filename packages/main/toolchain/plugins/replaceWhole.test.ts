import { readdirSync } from 'node:fs'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { finishReplacements } from './replaceWhole.ts'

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
