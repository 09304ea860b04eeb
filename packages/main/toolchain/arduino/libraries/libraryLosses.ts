/** What the user would lose with the folders that a change of libraries deletes. */

import { join } from 'node:path'
import { fieldsOf, firstText, listIn } from '@larkspan/core/json/jsonFields.ts'
import { isCppFile, isInoFile } from '@larkspan/core/project/projectParser.ts'
import type { LibraryLosses } from '@larkspan/core/types/arduino.ts'
import { listNames, statOf, textOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { getWorkspacePath } from '../../../base/settings/store.ts'
import { isHiddenFolder } from '../../../workspace/project/scanProjectFiles.ts'
import { getCurrentProjectPath } from '../../../workspace/project/trust.ts'
import { withVersion } from '../cli/operands.ts'
import { runCLIJson } from '../cli/runCli.ts'
import { findLibraries } from './libraryManager.ts'
import type { LibraryChoice } from './libraryService.ts'

/** The files of an installation are written one after another: what comes after a pause is the user's. */
const PAUSE_MS = 10_000

interface PresentLibrary {
  name: string
  /** Empty for one without `library.properties`. */
  version: string
  folder: string
}

export const lossesByRemoval = (name: string): Promise<LibraryLosses> =>
  lossesWith(presentLibraries().filter((library) => library.name === name))

/** An installation replaces other versions of the library, and of all that it needs. */
export async function lossesByInstall({ name, version }: LibraryChoice): Promise<LibraryLosses> {
  const present = presentLibraries()
  if (present.length === 0) return { work: [], foreign: [] }
  const plan = listIn(await runCLIJson(['lib', 'deps', withVersion(name, version)]), 'dependencies')
  const planned = new Map([[name, version ?? '']])
  for (const library of plan.map(fieldsOf))
    planned.set(firstText(library.name), firstText(library.version_required))
  return lossesWith(present.filter(({ name, version }) => (planned.get(name) ?? version) !== version))
}

async function lossesWith(libraries: PresentLibrary[]): Promise<LibraryLosses> {
  const isForeign = await Promise.all(libraries.map(isFromElsewhere))
  return {
    work: namesOf(libraries.filter(holdsWork)),
    foreign: namesOf(libraries.filter((_, index) => isForeign[index])),
  }
}

/** Read from the disk: the daemon knows only what its last `Init` has found. */
function presentLibraries(): PresentLibrary[] {
  const parent = join(getWorkspacePath(), 'libraries')
  return listNames(parent).map((entry) => {
    const folder = join(parent, entry)
    const properties = textOf(join(folder, 'library.properties')) ?? ''
    const field = (key: string) => new RegExp(`^${key}=(.*)`, 'm').exec(properties)?.[1]?.trim() ?? ''
    return { name: field('name') || entry, version: field('version'), folder }
  })
}

/** The open project, or a source that was begun or changed since the installation. */
function holdsWork({ folder }: PresentLibrary): boolean {
  if (within(folder, getCurrentProjectPath())) return true
  const times = [...walkFiles(folder, Infinity, (name) => !isHiddenFolder(name))]
    .filter((path) => isInoFile(path) || isCppFile(path) || path.endsWith('library.properties'))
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
