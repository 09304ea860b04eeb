/** Libraries as they lie on the disk, one folder each. */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { builtinLibrariesSetting, librariesFolder, subfolders } from '../folders.ts'
import { type Properties, readProperties } from '../properties.ts'

export interface Library {
  name: string
  version: string
  folder: string
  /** Where its headers are: `src`, or the folder itself in the older, flat layout. */
  sourceFolder: string
  properties: Properties
}

export const userLibraries = (): Library[] => librariesIn(librariesFolder)

/** The user's and the built-in ones; the daemon, unlike a command line, assumes a folder for those. */
export function buildLibraries(assumedFolder?: string): Library[] {
  const builtin = builtinLibrariesSetting ?? assumedFolder
  return [...userLibraries(), ...(builtin ? librariesIn(builtin) : [])]
}

export function librariesIn(parent: string): Library[] {
  return subfolders(parent).map((name) => readLibrary(join(parent, name)))
}

function readLibrary(folder: string): Library {
  const properties = readProperties(join(folder, 'library.properties'))
  const src = join(folder, 'src')
  return {
    name: properties.get('name') ?? basename(folder),
    version: properties.get('version') ?? '',
    folder,
    sourceFolder: properties.size > 0 && existsSync(src) ? src : folder,
    properties,
  }
}
