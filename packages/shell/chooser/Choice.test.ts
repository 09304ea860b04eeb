import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { Choice, type Question } from './Choice.ts'

const FILES = { 'pin10.h': '', 'pin2.h': '', 'src/a.cpp': '', '.hidden': '' }

const cases: [what: string, kind: Question['kind'], names: string[], step: object, chosen: string[]][] = [
  ['nothing picked is the folder that is shown', 'folder', [], {}, ['']],
  ['a file is no folder', 'folder', ['pin2.h'], { problem: expect.stringContaining('not a folder') }, []],
  [
    'what does not exist cannot be opened',
    'file',
    ['gone.h'],
    { problem: expect.stringContaining('nothing at') },
    [],
  ],
  [
    'a folder is entered',
    'file',
    ['src'],
    { listing: expect.objectContaining({ entries: [expect.anything()] }) },
    [],
  ],
  ['several files', 'files', ['pin2.h', 'src/a.cpp'], {}, ['pin2.h', 'src/a.cpp']],
  ['a new name is saved to', 'save', ['new.md'], {}, ['new.md']],
  [
    'an existing file is asked about',
    'save',
    ['pin2.h'],
    { replaces: expect.stringContaining('pin2.h') },
    [],
  ],
  ['nothing is saved into a missing folder', 'save', ['no/new.md'], { problem: expect.any(String) }, []],
]
test.each(cases)('%s', async (_what, kind, names, step, chosen) => {
  const folder = tempFolder(FILES)
  const choice = new Choice({ kind }, 'en')
  expect(await choice.act('choose', { folder, names })).toEqual(step)
  choice.cancel()
  expect(await choice.paths).toEqual(chosen.map((name) => join(folder, name)))
})

test('a path in quotes, as Windows copies it, is the path', async () => {
  const folder = tempFolder(FILES)
  const choice = new Choice({ kind: 'folder' }, 'en')
  await choice.act('choose', { folder: '', names: [`"${join(folder, 'src')}"`] })
  expect(await choice.paths).toEqual([join(folder, 'src')])
})

test.each([
  ['in other letters', 'src', 'SRC'],
  ['with an umlaut of one character', 'Gru\u0308n', 'Gr\u00fcn'],
])('a path that is typed %s is the one on the disk', async (_how, stored, typed) => {
  const folder = tempFolder({ [`${stored}/`]: '' })
  symlinkSync(stored, join(folder, typed)) // stands in for a disk of Windows or macOS
  const choice = new Choice({ kind: 'folder' }, 'en')
  await choice.act('choose', { folder, names: [typed] })
  expect(await choice.paths).toEqual([join(folder, stored)])
})

test.each<[string, (folder: string) => string, object]>([
  ['by its name', () => 'src', { problem: expect.stringContaining('src” exists') }],
  ['by its path', (folder) => join(folder, 'src'), { listing: expect.anything() }],
])('a copy of a project never lands in a folder that is there, chosen %s', async (_, nameOf, step) => {
  const folder = tempFolder(FILES)
  const choice = new Choice({ kind: 'save', newFolder: true }, 'en')
  expect(await choice.act('choose', { folder, names: [nameOf(folder)] })).toEqual(step)
  await choice.act('choose', { folder, names: ['new'] })
  expect(await choice.paths).toEqual([join(folder, 'new')])
})

test('saving starts in the nearest folder that exists, listed as a person would sort it', async () => {
  const folder = tempFolder(FILES)
  const start = await new Choice({ kind: 'save', defaultPath: join(folder, 'gone', 'Copy') }, 'en').act(
    'start',
    {},
  )
  expect(start).toMatchObject({ name: 'Copy', listing: { path: folder } })
  expect(start.listing?.entries.map(({ name }) => name)).toEqual(['src', 'pin2.h', 'pin10.h'])
})
