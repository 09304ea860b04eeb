/** What the user would lose with the folders that a change of libraries deletes. */

import { basename } from 'node:path'
import type { LibraryLosses } from '@larkspan/core/types/arduino.ts'
import { statOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { isHiddenFile, isHiddenFolder } from '../../../workspace/project/scanProjectFiles.ts'
import { holdsUnsavedText } from '../../../workspace/project/unsavedTexts.ts'
import { findLibraries } from './libraryManager.ts'
import type { LibraryChoice } from './presentLibraries.ts'
import { librariesReplacedBy, type PresentLibrary, presentLibraries } from './presentLibraries.ts'

/** The files of an installation are written one after another: what comes after a pause is the user's. */
const PAUSE_MS = 10_000

export const lossesByRemoval = (name: string): Promise<LibraryLosses> =>
  lossesWith(presentLibraries().filter((library) => library.name === name))

export const lossesByInstall = async (library: LibraryChoice): Promise<LibraryLosses> =>
  lossesWith(await librariesReplacedBy(library))

async function lossesWith(libraries: PresentLibrary[]): Promise<LibraryLosses> {
  const isForeign = await Promise.all(libraries.map(isFromElsewhere))
  return {
    work: namesOf(libraries.filter(holdsWork)),
    foreign: namesOf(libraries.filter((_, index) => isForeign[index])),
  }
}

/**
 * Whether any file was added or changed since the installation, or is being edited. The program writes hidden ones by
 * itself.
 */
function holdsWork({ folder }: PresentLibrary): boolean {
  if (holdsUnsavedText(folder)) return true
  const times = [...walkFiles(folder, Infinity, (name) => !isHiddenFolder(name))]
    .filter((path) => !basename(path).startsWith('.') && !isHiddenFile(basename(path)))
    .map((path) => statOf(path)?.mtimeMs ?? 0)
    .sort((a, b) => a - b)
  return times.some((time, index) => time - (times[index - 1] ?? time) > PAUSE_MS)
}

/** No catalogue can bring it back. */
async function isFromElsewhere({ name, version }: PresentLibrary): Promise<boolean> {
  const indexed = (await findLibraries(name).catch(() => [])).find((other) => other.name === name)
  return !indexed?.availableVersions.includes(version)
}

const namesOf = (libraries: PresentLibrary[]) => libraries.map(({ name }) => name)
