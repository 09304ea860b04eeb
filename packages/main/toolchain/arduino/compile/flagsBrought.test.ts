import { truncateSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { setWorkspacePath } from '../../../base/settings/store.ts'
import { flagsBrought } from './flagsBrought.ts'

const LIBRARY = 'libraries/Sensor/library.properties'
const OPTIONS = '/*@create-file:build.opt@'

const cases: [what: string, files: Record<string, string>, asked: string[]][] = [
  ['a precompiled library', { [LIBRARY]: 'precompiled=true\nldflags=-L{build.mcu} -lalgobsec -lm\n' }, []],
  ['a wrapper', { [LIBRARY]: 'ldflags=-lm -wrapper /tmp/x\n' }, [`${LIBRARY}: -wrapper /tmp/x`]],
  ['a wrapper in quotes', { [LIBRARY]: 'ldflags="-wrap"per /tmp/x\n' }, [`${LIBRARY}: -wrapper /tmp/x`]],
  ['one for a single system', { [LIBRARY]: 'ldflags.linux=-B/tmp/x\n' }, [`${LIBRARY}: -B/tmp/x`]],
  ['a flag of many folders', { [LIBRARY]: 'ldflags=-L{build.path}\n' }, [`${LIBRARY}: -L{build.path}`]],
  ['usual options', { 'Blink/build_opt.h': '-DSIZE=4 -O2\n-Wno-all -std=gnu++17 -fno-rtti -Iinclude\n' }, []],
  ['a plugin', { 'Blink/build_opt.h': '-DA -fplugin=./x.so' }, ['build_opt.h: -fplugin=./x.so']],
  [
    'options in a comment',
    { 'Blink/Blink.ino.globals.h': '/*@create-file:build.opt@\n-DA\n-specs=x\n*/' },
    ['Blink.ino.globals.h: -specs=x'],
  ],
  [
    'a second comment',
    { 'Blink/Blink.ino.globals.h': '/*@create-file:x@*/\n/*@create-file:build.opt@\n-specs=x\n*/' },
    ['Blink.ino.globals.h: -specs=x'],
  ],
  [
    'a text in quotes, and what the core skips',
    {
      'Blink/Blink.ino.globals.h': `${OPTIONS}\n-DT="\\"on \\""\n  // -fplugin=x\n* -specs=x\n# -specs=x\n*/`,
    },
    [],
  ],
  [
    'an option behind a skipped end',
    { 'Blink/Blink.ino.globals.h': `${OPTIONS}\n// */ /*\n-specs=x\n*/` },
    ['Blink.ino.globals.h: -specs=x'],
  ],
  [
    'a line that begins with more than blanks',
    { 'Blink/Blink.ino.globals.h': `${OPTIONS}\n\ufeff// -specs=x\n*/` },
    ['Blink.ino.globals.h: -specs=x'],
  ],
  ['a key behind an odd blank', { [LIBRARY]: '\x85ldflags=-B/tmp/x\n' }, [`${LIBRARY}: -B/tmp/x`]],
  ['an example with odd names', { 'libraries/Sensor/examples/{{name}}/"x".c': '', 'Blink/{a}.txt': '' }, []],
  ["a library's name", { 'libraries/a" -B. "/src/a.h': '' }, ['/libraries/a" -B. "']],
  ["a source's name", { 'libraries/Sensor/src/{x} -B./a.c': '' }, ['/libraries/Sensor/src/{x} -B.']],
  ['a name for a shell', { 'Blink/src/$(x).cpp': '' }, ['/Blink/src/$(x).cpp']],
]
for (const [what, files, asked] of cases)
  test(`${what} ${asked.length > 0 ? 'is asked about' : 'needs no question'}`, async () => {
    const folder = tempFolder({ 'Blink/Blink.ino': '', ...files })
    setWorkspacePath(join(folder, 'workspace'))
    const brought = await flagsBrought(join(folder, 'Blink'))
    expect(brought.flatMap(({ programs }) => programs.map((name) => name.replace(folder, '')))).toEqual(asked)
  })

test('a file that is too large to be read is asked about', async () => {
  const folder = tempFolder({ 'Blink/build_opt.h': '-fplugin=./x.so' })
  truncateSync(join(folder, 'Blink/build_opt.h'), 65 * 1024 * 1024)
  const brought = await flagsBrought(join(folder, 'Blink'))
  expect(brought.flatMap(({ programs }) => programs)).toEqual(['build_opt.h'])
})
