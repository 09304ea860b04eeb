import { execFileSync } from 'node:child_process'
import { readdirSync, symlinkSync, truncateSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { jsonOf, textOf, textWithin } from './lookAround.ts'
import { removeLeftovers } from './removeLeftovers.ts'
import { tempFolder } from './testing/tempFolder.ts'

test('only regular files of a sane size are read, and a folder’s own only through the guard', () => {
  const root = tempFolder({ 'p/plain': '1', 'p/huge': '', key: 'secret' })
  const at = (name: string) => join(root, 'p', name)
  truncateSync(at('huge'), 2 ** 28)
  execFileSync('mkfifo', [at('pipe')])
  symlinkSync('/dev/zero', at('device'))
  symlinkSync('../key', at('outside'))
  symlinkSync('plain', at('inside'))
  for (const name of ['huge', 'pipe', 'device']) expect(textOf(at(name)) ?? jsonOf(at(name))).toBeUndefined()
  expect(['inside', 'outside'].map((name) => textWithin(at(''), at(name)))).toEqual(['1', undefined])
})

test('what a kill left of a write is removed, and nothing that only looks like it', async () => {
  const [old, inUse, usersOwn] = ['.0123456789abcdef.tmp', '.fedcba9876543210.tmp', '.notes.tmp']
  const src = join(tempFolder({ [`src/${old}`]: '', [`src/${inUse}`]: '', [`src/${usersOwn}`]: '' }), 'src')
  for (const name of [old, usersOwn]) utimesSync(join(src, name), 1, 1)
  await removeLeftovers(join(src, '..'), 1)
  expect(readdirSync(src).sort()).toEqual([inUse, usersOwn])
})
