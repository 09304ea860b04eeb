/** Reads libraries and platforms as the daemon and the command line describe them into complete records. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { fieldsOf, firstText, listIn, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { LibraryInfo, PlatformRelease } from '@larkspan/core/types/arduino.ts'

/** The answer of a search or of a listing. */
export function readLibraries(document: unknown): LibraryInfo[] {
  const { installed_libraries, libraries, libs } = fieldsOf(document)
  return listOf(installed_libraries ?? libraries ?? libs ?? document).map(readLibrary)
}

function readLibrary(value: unknown): LibraryInfo {
  const entry = fieldsOf(value)
  const library = fieldsOf(entry.library ?? entry)
  const latest = fieldsOf(entry.latest)
  const field = (key: string) => firstText(library[key], latest[key], entry[key])
  return {
    name: firstText(library.name, entry.name),
    author: field('author'),
    description: firstText(field('sentence'), field('description')),
    installedVersion: firstText(library.version, field('installed_version'), entry.installedVersion),
    latestVersion: firstText(
      fieldsOf(entry.release).version,
      latest.version,
      field('latest_version'),
      entry.latestVersion,
    ),
    availableVersions: listOf(entry.available_versions).filter((version) => typeof version === 'string'),
    category: field('category'),
    dependencies: listOf(library.dependencies ?? entry.dependencies),
    examples: listOf(library.examples ?? entry.examples),
    license: field('license'),
    website: field('website'),
    folder: firstText(library.install_dir),
  }
}

export function readPlatforms(document: unknown): PlatformRelease[] {
  return listIn(document, 'platforms').map((value) => {
    const entry = fieldsOf(value)
    const id = firstText(entry.id, entry.ID)
    const installed = firstText(entry.installed, entry.installed_version)
    const latest = firstText(entry.latest, entry.latest_version)
    const releases = isRecord(entry.releases) ? entry.releases : null
    const architectures =
      entry.architectures ?? listOf(entry.boards).map((board) => fieldsOf(board).architecture)
    return {
      id,
      // Newer versions of the CLI name a platform only in its releases.
      name: firstText(entry.name, fieldsOf(releases?.[installed || latest]).name, id),
      installed,
      latest,
      architectures: listOf(architectures).filter((name) => typeof name === 'string'),
      releases,
    }
  })
}
