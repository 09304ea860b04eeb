/** The stand-in's index of libraries: finding and installing them, in the records that the Arduino CLI answers with. */
import { cpSync, existsSync, rmSync, statSync } from 'node:fs'
import { join, relative } from 'node:path'
import { pathToFileURL } from 'node:url'
import { filesBelow, indexFolder, librariesFolder, subfolders } from '../folders.ts'
import { fillFolder } from './fillFolder.ts'
import { type Library, librariesIn, userLibraries } from './libraries.ts'
import { byVersion, matchesWords } from './search.ts'

/**
 * Each message that `installLibrary` reports fills one of the two fields: `progress` while files
 * are copied, `task_progress` for the steps around that.
 */
export interface InstallMessage {
  progress?: {
    start?: { url: string; label: string }
    update?: { downloaded: number; total_size: number }
    end?: { success: boolean; message: string }
  }
  task_progress?: { name?: string; message?: string; completed?: boolean }
}

export function searchLibraries(query: string) {
  // Groups keep the oldest-first order of `indexedReleases`, so the last release of each is its
  // latest. Only that one's sentence and author are searched, and an empty query matches every
  // library.
  return [...Map.groupBy(indexedReleases(), ({ name }) => name)]
    .map(([name, releases]) => ({
      name,
      releases: Object.fromEntries(releases.map((release) => [release.version, describeRelease(release)])),
      latest: describeRelease(releases.at(-1)!),
      available_versions: releases.map(({ version }) => version),
    }))
    .filter(({ name, latest }) => matchesWords(query, name, latest.sentence, latest.author))
    .sort((a, b) => a.name.localeCompare(b.name, 'en'))
}

/** An installed library, with `release` only when the index has a newer one. */
export function describeInstalled(library: Library) {
  const examples = join(library.folder, 'examples')
  // The list ascends, so the last match is the newest release above the installed one. It stays
  // undefined when the library is up to date or not in the index.
  const newer = indexedReleases().findLast(
    (other) => other.name === library.name && byVersion(other, library) > 0,
  )
  return {
    library: {
      name: library.name,
      ...describeRelease(library),
      install_dir: library.folder,
      examples: subfolders(examples).map((name) => join(examples, name)),
    },
    release: newer && describeRelease(newer),
  }
}

/** None of the indexed libraries needs another. */
export function describeNeed(name: string, version: string | undefined) {
  // Throws through `findRelease` when the index lacks the name or the version, while a library
  // that is not installed just leaves `version_installed` undefined.
  return {
    name,
    version_required: findRelease(name, version).version,
    version_installed: userLibraries().find((other) => other.name === name)?.version,
  }
}

/** Installs a release, the newest without a version, in place of any other of that library. */
export function installLibrary(
  name: string,
  version: string,
  report: (message: InstallMessage) => void,
): void {
  // Looked up first, so that an unknown release throws before anything is reported or changed on
  // the disk.
  const release = findRelease(name, version)
  const label = `${name}@${release.version}`
  const earlier = userLibraries().find((other) => other.name === name)
  if (earlier?.version === release.version) {
    report({ task_progress: { message: `Already installed ${label}`, completed: true } })
    return
  }
  const folder = join(librariesFolder, name)
  // The installed library is found by its declared name, so its folder may be called otherwise. A
  // folder at the destination that is not that library's is left alone.
  if (existsSync(folder) && earlier?.folder !== folder)
    throw new Error(`destination dir ${folder} already exists, cannot install`)

  fillFolder(folder, (target) => {
    report({ task_progress: { name: `Downloading ${label}` } })
    copyRelease(release, target, (progress) => report({ progress }))
    report({ task_progress: { name: `Installing ${label}` } })
    // Removed only after the copy has succeeded, so a failed one leaves the earlier release in
    // place. It must still go before `fillFolder` renames: a full folder at the destination would
    // block that, and `fillFolder` ignores the error when the folder exists.
    if (earlier) rmSync(earlier.folder, { recursive: true })
  })
  report({ task_progress: { message: `Installed ${label}`, completed: true } })
}

function findRelease(name: string, version = ''): Library {
  // An empty version accepts every release of the name, and the last of them is the newest.
  const release = indexedReleases().findLast(
    (other) => other.name === name && (!version || other.version === version),
  )
  if (!release) throw new Error(`Library '${name}@${version || 'latest'}' not found`)
  return release
}

/**
 * Read from the disk at each call. Numeric order puts 1.9.0 before 1.10.0, and the callers that
 * take the last entry as the newest rely on it.
 */
const indexedReleases = () => librariesIn(join(indexFolder, 'libraries')).sort(byVersion)

function describeRelease({ version, properties }: Library) {
  const field = (key: string) => properties.get(key) ?? ''
  return {
    version,
    author: field('author'),
    sentence: field('sentence'),
    category: field('category'),
    license: field('license'),
    website: field('url'),
  }
}

function copyRelease(
  release: Library,
  target: string,
  report: (progress: InstallMessage['progress']) => void,
) {
  const label = `${release.name}@${release.version}`
  const files = filesBelow(release.folder).map((path) => ({ path, size: statSync(path).size }))
  // Summed before copying, so that each update can carry the full size: files of 300 and 700 bytes
  // report 300, then 1000, of 1000.
  const total_size = files.reduce((sum, { size }) => sum + size, 0)
  let downloaded = 0
  report({ start: { url: pathToFileURL(release.folder).href, label } })
  for (const { path, size } of files) {
    cpSync(path, join(target, relative(release.folder, path)))
    downloaded += size
    report({ update: { downloaded, total_size } })
  }
  report({ end: { success: true, message: `${label} downloaded` } })
}
