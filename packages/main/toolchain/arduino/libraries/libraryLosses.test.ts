import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { unsavedHandlers } from '../../../workspace/project/unsavedTexts.ts'
import { profileWithCli } from '../testing/profileWithCli.ts'
import { lossesByInstall, lossesByRemoval } from './libraryLosses.ts'

const properties = (name: string, version: string) => `name=${name}\nversion=${version}\n`

/** A display whose newest version needs newer graphics. Each library was installed at second 1, `changed` at 60. */
function profileWithLibraries(files: Record<string, string>, changed: string[] = []) {
  const needs = ['Display', 'Graphics'].map((name) => ({ name, version_required: '2.0.0' }))
  const indexed = ['Display', 'Graphics'].map((name) => ({ name, available_versions: ['1.0.0', '2.0.0'] }))
  const workspace = 'Documents/PelorandProjects/libraries'
  const { home } = profileWithCli(
    `[ "$2" = deps ] && echo '${JSON.stringify({ dependencies: needs })}' || echo '${JSON.stringify({ libraries: indexed })}'`,
    Object.fromEntries(Object.entries(files).map(([path, text]) => [join(workspace, path), text])),
  )
  for (const path of Object.keys(files)) {
    const time = changed.includes(path) ? 60 : 1
    utimesSync(join(home, workspace, path), time, time)
  }
  return join(home, workspace)
}

const GRAPHICS = 'Graphics/library.properties'
const EXAMPLE = 'Graphics/examples/Deep/Circle/Circle.ino'
const NOTES = 'Graphics/examples/Deep/Circle/notes.csv'
test.each([
  ['nothing while all is as it was installed', '1.0.0', [], {}],
  ['a changed example, at any depth', '1.0.0', [EXAMPLE], { work: ['Graphics'] }],
  ['notes that were put beside an example', '1.0.0', [NOTES], { work: ['Graphics'] }],
  ['a library from elsewhere', '0.9.0', [], { foreign: ['Graphics'] }],
  ['nothing of a library that stays', '2.0.0', [EXAMPLE], {}],
])('an installation that needs newer graphics loses %s', async (_what, version, changed, losses) => {
  const project = { 'Graphics/examples/Deep/Circle/.pelorand.json': '{}' }
  const files = { [GRAPHICS]: properties('Graphics', version), [EXAMPLE]: '', [NOTES]: '', ...project }
  profileWithLibraries(files, [...changed, ...Object.keys(project)])
  expect(await lossesByInstall({ name: 'Display' })).toEqual({ work: [], foreign: [], ...losses })
})

test('a removal loses what is typed in an example and not saved yet', async () => {
  const path = join(
    profileWithLibraries({ [GRAPHICS]: properties('Graphics', '1.0.0'), [EXAMPLE]: '' }),
    EXAMPLE,
  )
  expect((await lossesByRemoval('Graphics')).work).toEqual([])
  unsavedHandlers['unsaved:keep']({ path, content: 'new', savedContent: '' })
  expect((await lossesByRemoval('Graphics')).work).toEqual(['Graphics'])
})
