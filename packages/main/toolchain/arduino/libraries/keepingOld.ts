/**
 * Keeps the user's libraries whole while the Arduino CLI changes them on Windows. It deletes a library file by file, and
 * notices one that a program holds open only when the others are gone. What remains is no library any more, and in the
 * way of the next installation.
 */
import { cp, rm } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { isFolder, statOf, walkFiles } from '@larkspan/system/lookAround.ts'
import { makeTempFolder } from '@larkspan/system/tempFolders.ts'
import { say } from '../../../base/say.ts'
import { refreshDaemon } from '../daemon/refreshDaemon.ts'
import { type PresentLibrary, presentLibraries } from './presentLibraries.ts'

/** The times tell what the user has changed since the installation. */
const AS_IT_IS = { recursive: true, verbatimSymlinks: true, preserveTimestamps: true, force: false }

/**
 * Runs a change that deletes or replaces `findOld`, and puts back what it has left incomplete. Throws its reason, or that
 * a program was in its way.
 */
export async function keepingOld(
  findOld: () => Promise<PresentLibrary[]>,
  change: () => Promise<void>,
  signal?: AbortSignal,
): Promise<void> {
  if (process.platform !== 'win32') return change()
  const old = await findOld()
  const store = await makeTempFolder('libraries')
  const copyOf = (library: PresentLibrary) => join(store, basename(library.folder))
  try {
    for (const library of old) await cp(library.folder, copyOf(library), AS_IT_IS)
    const [outcome] = await Promise.allSettled([removeRemains(old).then(change)])
    const hasFailed = outcome.status === 'rejected'
    // After a cancel the CLI goes on, and what it writes would be mixed with the old files.
    const incomplete = signal?.aborted
      ? []
      : old.filter((library) => isIncomplete(library, copyOf(library), hasFailed))
    const name = incomplete.find(({ folder }) => isFolder(folder))?.name
    for (const library of incomplete) await cp(copyOf(library), library.folder, AS_IT_IS)
    if (incomplete.length > 0) await refreshDaemon()
    if (name)
      throw new Error(say('arduinoCli.library.held', { name }), { cause: hasFailed && outcome.reason })
    if (hasFailed) throw outcome.reason
  } finally {
    await rm(store, { recursive: true, force: true })
  }
}

/** What an earlier try has left: the CLI installs nothing over a folder that it does not know as this library. */
async function removeRemains(old: PresentLibrary[]): Promise<void> {
  for (const { folder, version } of old) if (!version) await rm(folder, { recursive: true, force: true })
}

function isIncomplete({ name, version, folder }: PresentLibrary, copy: string, hasFailed: boolean): boolean {
  const isReplaced = presentLibraries().some(
    (library) =>
      (library.name === name || library.folder === folder) && library.version && library.version !== version,
  )
  if (isReplaced || !(hasFailed || isFolder(folder))) return false
  return [...walkFiles(copy, Infinity, () => true)].some(
    (path) => !statOf(join(folder, relative(copy, path))),
  )
}
