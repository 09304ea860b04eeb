/** The libraries that a sketch may need, found by following `#include` lines without running the compiler. */

import { existsSync, globSync, readFileSync } from 'node:fs'
import { basename, dirname, join, parse, resolve } from 'node:path'
import { bytesOf } from '@larkspan/system/lookAround.ts'
import type { Library } from '../catalogue/libraries.ts'
import { filesBelow, filesIn } from '../folders.ts'
import { CODE_FILE, type Sketch } from './sketch.ts'

const INCLUDE =
  /\/\/.*|\/\*[\s\S]*?\*\/|"(?:\\.|[^"\\\n])*"|^[ \t]*#[ \t]*include[ \t]*([<"])([^>"\n]+)[>"]/gm

/** The Arduino CLI looks for a library only when the compiler misses a header, so none can hide one of these. */
const SYSTEM_HEADERS = ['/usr/lib/avr/include', ...globSync('/usr/lib/gcc/avr/*/include*')]

/**
 * Also answers libraries that are included only in inactive branches: whether one is really used shows later,
 * in what the compiler has read. Among those with the same header, one for this architecture wins, then one that
 * is named like the header, then the first.
 */
export function findLibraries(
  sketch: Sketch,
  installed: Library[],
  architecture: string,
  coreFolders: string[],
): Library[] {
  const found: Library[] = []
  const files = [...sketch.tabs, ...sketch.otherFiles]
  for (const { path, text } of files) {
    for (const [, quote, bytes] of text.matchAll(INCLUDE)) {
      if (!bytes) continue
      // Sources are read byte by byte, and the names of files are UTF-8.
      const header = Buffer.from(bytes, 'latin1').toString()
      const holds = (folder: string) => existsSync(join(folder, header))
      const local = resolve(dirname(path), header)
      if (quote === '"' && existsSync(local)) {
        if (!files.some((known) => known.path === local))
          files.push({ path: local, text: bytesOf(local)?.toString('latin1') ?? '' })
        continue
      }
      if (
        SYSTEM_HEADERS.some(holds) ||
        coreFolders.some(holds) ||
        found.some((library) => holds(library.sourceFolder))
      )
        continue
      const rank = (library: Library) =>
        (suits(library, architecture) ? 2 : 0) + (basename(library.folder) === parse(header).name ? 1 : 0)
      const [best] = installed
        .filter((library) => holds(library.sourceFolder))
        .sort((a, b) => rank(b) - rank(a))
      if (!best) continue
      found.push(best)
      files.push(...libraryFiles(best).map((file) => ({ path: file, text: readFileSync(file, 'latin1') })))
    }
  }
  return found
}

/** A library's sources and headers. */
export function libraryFiles({ folder, sourceFolder }: Library): string[] {
  const files =
    sourceFolder === folder
      ? [...filesIn(folder), ...filesIn(join(folder, 'utility'))]
      : filesBelow(sourceFolder)
  return files.filter((file) => CODE_FILE.test(file))
}

function suits({ properties }: Library, architecture: string): boolean {
  const named = (properties.get('architectures') || '*').split(',').map((name) => name.trim())
  return named.includes('*') || named.includes(architecture)
}
