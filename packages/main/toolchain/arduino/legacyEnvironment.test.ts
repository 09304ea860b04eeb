import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { freshProfile } from '../plugins/testing/freshProfile.ts'
import { legacyEnvironmentHandlers } from './legacyEnvironment.ts'

const { 'app:findLegacyEnvironment': find, 'app:migrateLegacyEnvironment': migrate } =
  legacyEnvironmentHandlers

test('only what is missing is copied, and a copy that fails leaves nothing and is offered again', async () => {
  const old = 'PelorandEnv/Arduino15'
  const { home } = freshProfile({
    [`${old}/packages/esp32/boards.txt`]: 'old',
    [`${old}/packages/arduino/boards.txt`]: 'old',
    [`${old}/package_index.json`]: 'index',
    'arduino/packages/arduino/boards.txt': 'new',
  })
  vi.stubEnv('LOCALAPPDATA', home)
  const cannotBeCopied = join(home, old, 'packages/esp32/pipe')
  execFileSync('mkfifo', [cannotBeCopied])
  expect((await migrate()).ok).toBe(false)
  expect(readdirSync(join(home, 'arduino/packages'))).toEqual(['arduino'])
  expect(find()?.names).toEqual(['esp32', 'package_index.json'])

  rmSync(cannotBeCopied)
  expect([await migrate(), find()]).toEqual([{ ok: true }, null])
  const read = (path: string) => readFileSync(join(home, path), 'utf8')
  const files = [
    'arduino/packages/esp32/boards.txt',
    'arduino/packages/arduino/boards.txt',
    'arduino/package_index.json',
    `${old}/packages/esp32/boards.txt`,
  ]
  expect(files.map(read)).toEqual(['old', 'new', 'index', 'old'])
})
