import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { textOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { freshProfile } from '../../plugins/testing/freshProfile.ts'
import { keepingOld } from './keepingOld.ts'
import { librariesReplacedBy } from './presentLibraries.ts'

const OLD = { 'library.properties': 'name=Tiny Servo\nversion=1', 'Servo.h': '', 'examples/a.ino': 'mine' }
const NEW = { 'library.properties': 'name=Tiny Servo\nversion=2' }
const REMAINS = { 'examples/a.ino': 'mine' }

/** A Windows user with one library, and the CLI's change of it: it deletes what it can, and may write a new version. */
function libraryWith(files: Record<string, string>) {
  const { home } = freshProfile()
  const folder = join(home, 'Documents/PelorandProjects/libraries/Tiny_Servo')
  const write = (files: Record<string, string>) => {
    for (const [path, text] of Object.entries(files)) {
      mkdirSync(join(folder, path, '..'), { recursive: true })
      writeFileSync(join(folder, path), text)
    }
  }
  write(files)
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => void vi.restoreAllMocks())
  const change = async (left: Record<string, string>, failure?: string) => {
    rmSync(folder, { recursive: true })
    write(left)
    if (failure) throw new Error(failure)
  }
  const read = () =>
    Object.fromEntries(
      [...walkFiles(folder, Infinity, () => true)].map((path) => [relative(folder, path), textOf(path)]),
    )
  return { folder, change, read }
}

test.each([
  ['an update that an open file stops', REMAINS, 'in use', OLD, /Tiny Servo/],
  ['a removal that it stops, of which the CLI reports success', REMAINS, undefined, OLD, /Tiny Servo/],
  ['a removal', {}, undefined, {}, undefined],
  ['an update that breaks off after the removal', {}, 'disk full', OLD, /disk full/],
  ['an update after which another library cannot be downloaded', NEW, 'no network', NEW, /no network/],
])('on Windows %s leaves a whole library or none', async (_what, left, failure, result, error) => {
  const { change, read } = libraryWith(OLD)
  const changed = keepingOld(
    () => librariesReplacedBy({ name: 'Tiny Servo' }),
    () => change(left, failure),
  )
  if (error) await expect(changed).rejects.toThrow(error)
  else await changed
  expect(read()).toEqual(result)
})

test('on Windows what an earlier removal has left is in the way of no installation', async () => {
  const { folder } = libraryWith(REMAINS)
  const findOld = () => librariesReplacedBy({ name: 'Tiny Servo' })
  await keepingOld(findOld, async () => expect(existsSync(folder)).toBe(false))
})
