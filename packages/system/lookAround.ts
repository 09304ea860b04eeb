/** Questions about files and folders for code that searches: what cannot be examined counts as not being there. */
import { type Dirent, lstatSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs'
import { join } from 'node:path'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { decodeText } from './decodeText.ts'
import { staysWithin } from './pathGuard.ts'

const MAX_READ_BYTES = 64 * 1024 * 1024

export const statOf = (path: string): Stats | undefined =>
  orNothing(() => statSync(path, { throwIfNoEntry: false }))
/** Also a link, which is not followed. */
export const isThere = (path: string): boolean => orNothing(() => lstatSync(path)) !== undefined
/** Another one tells that the file has been written since; nothing where there is none. */
export function stampOf(path: string): string | undefined {
  const stat = statOf(path)
  return stat && `${stat.mtimeMs}:${stat.size}`
}
export const isFolder = (path: string): boolean => statOf(path)?.isDirectory() ?? false
export const isFile = (path: string): boolean => statOf(path)?.isFile() ?? false

export const listFolder = (path: string): Dirent[] =>
  orNothing(() => readdirSync(path, { withFileTypes: true })) ?? []
export const listNames = (path: string): string[] => listFolder(path).map(({ name }) => name)

/**
 * The bytes of a regular file. A link in a stranger's folder may lead to a device or a pipe, which never ends, or to
 * a file that fills the memory: none of them is read.
 */
export function bytesOf(path: string, maxBytes = MAX_READ_BYTES): Buffer | undefined {
  const stat = statOf(path)
  if (!stat?.isFile() || stat.size > maxBytes) return undefined
  // The system's own files pass for empty regular ones, and some of them never end either.
  return stat.size === 0 ? Buffer.alloc(0) : orNothing(() => readFileSync(path))
}

export const textOf = (path: string, maxBytes?: number): string | undefined =>
  bytesOf(path, maxBytes)?.toString()
export const jsonOf = (path: string, maxBytes?: number): unknown => parseJson(textOf(path, maxBytes) ?? '')

/** For a project's own files, in whatever encoding they are: nothing where a link leads out of the folder. */
export function textWithin(folder: string, path: string, maxBytes?: number): string | undefined {
  const bytes = staysWithin(folder, path) ? bytesOf(path, maxBytes) : undefined
  return bytes && decodeText(bytes).text
}

/** The only sub-folder of a folder, as archives often have one; files beside it do not count. */
export function uniqueSubdir(folder: string): string | undefined {
  const [first, ...others] = listFolder(folder).filter((entry) => entry.isDirectory())
  return first && others.length === 0 ? join(folder, first.name) : undefined
}

/**
 * The files of a folder and of `depth` levels below it, depth first. Links to folders are not followed. `takesOdd`
 * decides about links, pipes and devices, so that a caller need not examine thousands of plain files.
 */
export function* walkFiles(
  folder: string,
  depth: number,
  enters: (name: string) => boolean,
  takesOdd: (path: string) => boolean = () => true,
): Generator<string> {
  for (const entry of listFolder(folder)) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) {
      if (depth > 0 && enters(entry.name)) yield* walkFiles(path, depth - 1, enters, takesOdd)
    } else if (entry.isFile() || takesOdd(path)) yield path
  }
}

function orNothing<T>(look: () => T): T | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}
