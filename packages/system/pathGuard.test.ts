import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makePathHelpers } from './makePathHelpers.ts'
import { validateWithin, within } from './pathGuard.ts'
import { tempFolder } from './testing/tempFolder.ts'

const cases: [what: string, links: Record<string, string>, path: string, refusal?: string][] = [
  ['a file that is still to be made', {}, 'new/file.h'],
  ['a link that stays inside', { lib: 'src' }, 'lib/a.h'],
  ['a link that goes out and comes back', { lib: '../work/src' }, 'lib/a.h'],
  ['dots', {}, '../outside/key', 'path outside workspace'],
  ['a sibling whose name begins alike', {}, '../work2/a', 'path outside workspace'],
  ['a link to outside', { b: '../outside' }, 'b/key', 'symlink escapes workspace'],
  ['a dangling link to outside', { b: '../outside/new' }, 'b', 'symlink escapes workspace'],
  [
    'a link through another link',
    { readme: 'b/key', b: '../outside' },
    'readme',
    'symlink escapes workspace',
  ],
  ['dots after a link', { b: '../outside', c: 'b/../secret' }, 'c', 'symlink escapes workspace'],
  ['a link whose name begins with dots', { '..x': '../outside' }, '..x/key', 'symlink escapes workspace'],
  ['links in a circle', { a: 'b', b: 'a' }, 'a', 'too many symlink hops'],
]
for (const [what, links, path, refusal] of cases) {
  test(`${what} is ${refusal ? 'refused' : 'allowed'}`, () => {
    const root = join(tempFolder({ 'work/src/a.h': '', 'outside/key': '' }), 'work')
    for (const [name, target] of Object.entries(links)) symlinkSync(target, join(root, name))
    const validate = () => validateWithin(root, `${root}/${path}`)
    if (refusal) expect(validate).toThrow(`Access denied: ${refusal}`)
    else expect(validate()).toBe(join(root, path))
  })
}

test('a folder whose name differs only in letter case is another one, but not to Windows and macOS', () => {
  const root = join(tempFolder({ 'work/a.h': '', 'outside/key': '' }), 'work')
  symlinkSync('../outside', join(root, 'b'))
  const other = join(root, '../WORK')
  const { resolvePath } = makePathHelpers(root)
  for (const guard of [resolvePath, (path: string) => validateWithin(root, path)])
    expect(() => guard(join(other, 'new'))).toThrow('path outside workspace')

  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  onTestFinished(() => void vi.restoreAllMocks())
  expect(resolvePath(join(other, 'new'))).toBe(join(root, 'new'))
  expect(() => validateWithin(root, join(other, 'b/key'))).toThrow('symlink escapes workspace')
})

test('a link to another computer is refused without a look at it, which would have Windows sign in there', () => {
  const root = tempFolder({ 'a.h': '' })
  symlinkSync(`/${root}/a.h`, join(root, 'b.h'))
  expect(validateWithin(root, join(root, 'b.h'))).toBe(join(root, 'b.h'))
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => void vi.restoreAllMocks())
  expect(() => validateWithin(root, join(root, 'b.h'))).toThrow('symlink escapes workspace')
})

test('every path lies in the top folder, and none in a folder that is not known', () => {
  expect(['/', ''].map((root) => within(root, '/work/a.h'))).toEqual([true, false])
})

test("a model's paths are tidied, repaired and kept inside", () => {
  const root = tempFolder({ 'ArduinoProjects/blink/blink.ino': '' })
  const sketch = join(root, 'ArduinoProjects/blink/blink.ino')
  const { resolvePath, resolveProjectName } = makePathHelpers(root)
  expect(resolvePath(' ArduinoProjects \\ blink// blink.ino')).toBe(sketch)
  expect(resolvePath(`/mnt${sketch}`)).toBe(sketch)
  expect(() => resolvePath('a/'.repeat(20_000))).toThrow('too long')
  expect(() => resolvePath('a/../../b')).toThrow('path outside workspace (a/../../b)')
  expect(['blink', 'other', '../..'].map(resolveProjectName)).toEqual([
    join(sketch, '..'),
    undefined,
    undefined,
  ])
})
