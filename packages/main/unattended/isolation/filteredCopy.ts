/** The plain copy of a folder that git cannot copy: without what tools generate, and only up to a size. */
import { constants, type Dirent, lstatSync } from 'node:fs'
import { copyFile, mkdir, readdir, readlink, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { say } from '../../base/say.ts'

const EXCLUDED_NAMES = new Set([
  ...['.git', 'node_modules', '.venv', 'venv', '__pycache__', 'dist', 'build', 'out', 'target'],
  ...['.next', '.nuxt', '.cache', '.turbo', '.parcel-cache', '.pnpm-store', 'coverage'],
])
const MB = 1024 * 1024
const MAX_FILES = 20_000
const MAX_MB = 300
/** Enough to keep the system's threads busy, and few enough that other file work gets its turn. */
const FILES_AT_ONCE = 16

export interface CopySize {
  files: number
  bytes: number
}

export const isExcludedPath = (path: string): boolean =>
  path.split('/').some((name) => EXCLUDED_NAMES.has(name))

/** Each folder comes before what it holds. Paths are relative, with "/"; a folder that cannot be read seems empty. */
export async function* walkIncluded(
  root: string,
  prefix = '',
): AsyncGenerator<[path: string, entry: Dirent]> {
  const entries = await readdir(join(root, prefix), { withFileTypes: true }).catch(() => [])
  for (const entry of entries.filter(({ name }) => !EXCLUDED_NAMES.has(name))) {
    yield [prefix + entry.name, entry]
    if (entry.isDirectory()) yield* walkIncluded(root, `${prefix}${entry.name}/`)
  }
}

/** Links stay links, as they are written; pipes and devices are left out. Throws as soon as a limit is passed. */
export async function filteredCopy(source: string, target: string, signal?: AbortSignal): Promise<CopySize> {
  const size = { files: 0, bytes: 0 }
  const files: [string, Dirent][] = []
  await mkdir(target)
  for await (const [path, entry] of walkIncluded(source)) {
    signal?.throwIfAborted()
    if (entry.isDirectory()) await mkdir(join(target, path))
    else if (files.push([path, entry]) > MAX_FILES) throw tooLarge({ ...size, files: files.length })
  }

  // Neighbours in the list share a folder, which takes one new file at a time: each worker gets a stretch of its own.
  const stretch = Math.ceil(files.length / FILES_AT_ONCE)
  const failure = new AbortController()
  const copyStretch = async (index: number) => {
    for (const [path, entry] of files.slice(index * stretch, (index + 1) * stretch)) {
      if (failure.signal.aborted || signal?.aborted) return
      const [from, to] = [join(source, path), join(target, path)]
      // Waiting for a thread would take far longer than the look itself.
      const bytes = lstatSync(from).size
      size.files++
      size.bytes += bytes
      if (size.bytes > MAX_MB * MB) throw tooLarge(size)
      if (entry.isSymbolicLink()) await symlink(await readlink(from), to)
      else if (entry.isFile()) await copyFile(from, to, constants.COPYFILE_FICLONE)
    }
  }
  // Every worker has ended before a failure is told, so the caller can remove what there is.
  await Promise.all(
    Array.from({ length: FILES_AT_ONCE }, (_, index) =>
      copyStretch(index).catch((error) => failure.abort(error)),
    ),
  )
  failure.signal.throwIfAborted()
  signal?.throwIfAborted()
  return size
}

export const inMegabytes = (bytes: number): number => Math.round(bytes / MB)

const tooLarge = ({ files, bytes }: CopySize) =>
  new Error(say('isolation.tooLarge', { files, mb: inMegabytes(bytes), maxFiles: MAX_FILES, maxMb: MAX_MB }))
