/**
 * Flags for the compiler that come with a sketch and its libraries. Some of them start a program (`-wrapper`, `-fplugin`)
 * or let one be found elsewhere (`-B`), so whoever builds asks first.
 */
import { basename, dirname, join, relative } from 'node:path'
import { isFolder, listNames, textOf } from '@larkspan/system/lookAround.ts'
import { getWorkspacePath } from '../../../base/settings/store.ts'
import type { Brought } from '../../../workspace/consent/mayStart.ts'
import { allowedFlags } from '../allowedFlags.ts'
import { libraryFolders } from '../libraryFolders.ts'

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
export function flagsBrought(sketchDir: string, original = sketchDir): Brought[] {
  const libraries = new Set([join(getWorkspacePath(), 'libraries'), ...libraryFolders(original)])
  const groups = [...libraries]
    .filter(isFolder)
    .map((folder): [folder: string, flags: string[]] => [
      dirname(folder),
      listNames(folder).flatMap((name) => flagsOfLibrary(join(folder, name, 'library.properties'))),
    ])
  groups.push([original, flagsOfSketch(sketchDir)])
  return groups.map(([folder, programs]) => ({ by: 'build', folder, programs }))
}

function flagsOfLibrary(file: string): string[] {
  const flags = (textOf(file) ?? '').split(/[\r\n]+/).flatMap((line) => {
    const [key = '', ...value] = line.split('=')
    return key.trim().replace(SYSTEM_IN_KEY, '') === 'ldflags' ? strangeFlags(value.join('=')) : []
  })
  const shown = relative(dirname(dirname(dirname(file))), file)
  return flags.map((flag) => `${shown}: ${flag}`)
}

/** The cores for ESP32, STM32 and RP2040 read the first file, the one for ESP8266 a comment in the second. */
function flagsOfSketch(sketchDir: string): string[] {
  const globals = `${basename(sketchDir)}.ino.globals.h`
  const inComment = /\/\*@create-file:(.*?)\*\//s.exec(textOf(join(sketchDir, globals)) ?? '')?.[1] ?? ''
  return [
    ...strangeFlags(textOf(join(sketchDir, 'build_opt.h')) ?? '').map((flag) => `build_opt.h: ${flag}`),
    ...strangeFlags(inComment).map((flag) => `${globals}: ${flag}`),
  ]
}

/**
 * Judged piece by piece. Quotes and backslashes can only join pieces, so a word begins where a piece does; what begins with
 * a backslash may turn out to be any flag. Each is shown with what follows it.
 */
function strangeFlags(text: string): string[] {
  const pieces = text.replace(/["']/g, '').split(/\s+/).filter(Boolean)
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
