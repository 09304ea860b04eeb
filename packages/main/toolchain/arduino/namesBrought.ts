/**
 * Names that are more than names to the Arduino CLI. It writes paths into its command lines, where a quote ends them and what
 * stands in braces is filled in, and some cores hand such a line to a shell.
 */
import { dirname, join } from 'node:path'
import { isFolder, listFolder } from '@larkspan/system/lookAround.ts'
import { paced } from '@larkspan/system/paced.ts'
import { realLocation } from '@larkspan/system/pathGuard.ts'
import type { Brought } from '../../workspace/consent/mayStart.ts'
import { foldersSearched } from './libraryFolders.ts'

/** Up to the end of the first such name. */
const STRANGE_PATH = /^.*?(["`{]|\$\()[^\\/]*/s
/** What is compiled or linked. Other files stand in no command line. */
const IS_BUILT = /\.(c|cc|cpp|cxx|s|a|so)$/i
const HOLDS_SOURCES = /^(src|utility)$/i

/** For a folder of our own that is named after a stranger's. */
export const plainName = (name: string): string => name.replace(/["`{$]/g, '_')

/** For each folder of libraries that is searched for a sketch. The CLI meets their names even where it builds nothing. */
export function namesBrought(sketchDir: string): Promise<Brought[]> {
  const groups = foldersSearched(sketchDir).map(async (folder): Promise<Brought> => {
    const libraries = listFolder(folder).map(({ name }) => join(folder, name))
    return { by: 'build', folder: dirname(folder), programs: await strangePaths(libraries.filter(isFolder)) }
  })
  return Promise.all(groups)
}

/** Of sketches or libraries: on the way to each, and in it. */
export async function strangePaths(folders: string[]): Promise<string[]> {
  const found = new Set<string>()
  for await (const path of paced(folders.flatMap((folder) => [folder, realLocation(folder)])))
    addStrange(path)
  for (const folder of folders) for await (const path of paced(builtIn(folder))) addStrange(path)
  return [...found]

  function addStrange(path: string) {
    const strange = STRANGE_PATH.exec(path)
    if (strange) found.add(strange[0])
  }
}

/** Follows links, as the CLI does. */
function* builtIn(folder: string, entersAll = false, seen = new Set<string>()): Generator<string> {
  for (const entry of listFolder(folder)) {
    const path = join(folder, entry.name)
    if (!entry.isDirectory() && !(entry.isSymbolicLink() && isFolder(path))) {
      if (IS_BUILT.test(entry.name)) yield path
    } else if (entersAll || HOLDS_SOURCES.test(entry.name)) {
      yield path
      const place = realLocation(path)
      if (!seen.has(place)) yield* builtIn(path, true, seen.add(place))
    }
  }
}
