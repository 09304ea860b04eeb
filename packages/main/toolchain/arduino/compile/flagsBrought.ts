/**
 * Flags for the compiler that come with a sketch and its libraries. Some of them start a program (`-wrapper`, `-fplugin`)
 * or let one be found elsewhere (`-B`), so whoever builds asks first.
 */
import { basename, join } from 'node:path'
import { isFile, listNames, textOf } from '@larkspan/system/lookAround.ts'
import type { Brought } from '../../../workspace/consent/mayStart.ts'
import { allowedFlags } from '../allowedFlags.ts'
import { namesBrought, strangePaths } from '../namesBrought.ts'

/** What libraries with compiled parts need, and what only says how code is read or made. */
const HARMLESS = [
  /^-[DUIL]/,
  /^-(l[\w:.+-]+|u\w*|O\w*|w|W[\w=+-]*)$/,
  /^-Wl(,(--(no-)?whole-archive|--(start|end)-group|--gc-sections|(--undefined=|--wrap=|-u,)\w+|-l[\w:.+-]+))+$/,
]

const CHIP = /\{build\.(mcu|fpu|float-abi|arch)\}/g

/** As the Arduino CLI reads it: a system's name may stand anywhere in the key. */
const SYSTEM_IN_KEY = /\.(linux|macosx|windows|freebsd|openbsd)/g

/** Grouped by the folder that the user would allow them for. `original` is where the sketch's copy comes from. */
export async function flagsBrought(sketchDir: string, original = sketchDir): Promise<Brought[]> {
  const groups = (await namesBrought(original)).map((brought): Brought => {
    const libraries = listNames(join(brought.folder, 'libraries'))
    const flags = libraries.flatMap((name) => flagsOfLibrary(brought.folder, name))
    return { ...brought, programs: [...brought.programs, ...flags] }
  })
  const ofSketch = [...(await strangePaths([sketchDir])), ...flagsOfSketch(sketchDir)]
  return [...groups, { by: 'build', folder: original, programs: ofSketch }]
}

const flagsOfLibrary = (folder: string, library: string) =>
  flagsIn(folder, join('libraries', library, 'library.properties'), (text) =>
    text.split(/[\r\n]+/).flatMap((line) => {
      const [key = '', ...value] = line.split('=')
      return key.replace(SYSTEM_IN_KEY, '').includes('ldflags') ? value.join('=') : []
    }),
  )

/** The cores for ESP32, STM32 and RP2040 read the first file, the one for ESP8266 a comment in the second. */
const flagsOfSketch = (sketchDir: string) => [
  ...flagsIn(sketchDir, 'build_opt.h', (text) => [text]),
  ...flagsIn(sketchDir, `${basename(sketchDir)}.ino.globals.h`, (text) => [
    [...embeddedFlags(text)].join('\n'),
  ]),
]

/**
 * What the ESP8266's core writes into a file of flags: the lines of a comment, to the first that begins with its end. Those
 * that it leaves out may hold another end, for the compiler. A blank that not everybody takes for one makes a line count.
 */
export function* embeddedFlags(text: string): Generator<string> {
  let isInside = false
  for (const line of text.split(/\r\n?|\n/)) {
    if (line.includes('/*@create-file:')) isInside = true
    else if (/^[ \t]*\*\//.test(line)) isInside = false
    else if (isInside && !/^[ \t]*(\*|#|\/\/)/.test(line)) yield line.replace(/^[^!-~]+/, '')
  }
}

/** A file that is too large to be read here is not too large for the build. */
function flagsIn(folder: string, name: string, find: (text: string) => string[]): string[] {
  const file = join(folder, name)
  const text = textOf(file)
  if (text === undefined) return isFile(file) ? [name] : []
  return find(text)
    .flatMap(strangeFlags)
    .map((flag) => `${name}: ${flag}`)
}

/**
 * Judged piece by piece. Quotes and backslashes can only join pieces, so a word begins where a piece does; what begins with
 * a backslash may turn out to be any flag, unless a quote follows, which no flag begins with. Each is shown with what
 * follows it.
 */
function strangeFlags(text: string): string[] {
  const pieces = text.replace(/\\?["']/g, '').match(/\S+/g) ?? []
  return pieces.flatMap((piece, at) => {
    if (!/^[-@\\{]/.test(piece) || isHarmless(piece)) return []
    const next = pieces[at + 1] ?? ''
    return next && !next.startsWith('-') ? `${piece} ${next}` : piece
  })
}

/** The CLI fills in what stands in braces, and a folder's name may hold further flags. */
const isHarmless = (flag: string) =>
  !flag.replaceAll(CHIP, '').includes('{') &&
  (HARMLESS.some((form) => form.test(flag)) || allowedFlags([flag, 'x'], '/').length > 0)
