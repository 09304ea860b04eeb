import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { generalError } from './buildResults.ts'
import { noteNamedSources, readNamedSource } from './namedSources.ts'

test('a source that a build has named stays readable when another build ends, and no other is', () => {
  const folder = tempFolder()
  const [named, other] = ['Arduino.h', 'secret.h'].map((name) => join(folder, name)) as [string, string]
  for (const path of [named, other]) writeFileSync(path, 'typedef unsigned int word;')
  noteNamedSources([{ ...generalError('conflicting declaration'), file: named }])
  noteNamedSources([])
  expect([named, other].map(readNamedSource)).toEqual(['typedef unsigned int word;', null])
})
