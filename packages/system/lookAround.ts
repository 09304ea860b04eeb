/** Questions about files and folders for code that searches: what cannot be examined counts as not being there. */
import { type Dirent, readdirSync, readFileSync, type Stats, statSync } from 'node:fs'
import { join } from 'node:path'

export const statOf = (path: string): Stats | undefined => orNothing(() => statSync(path))
export const isFolder = (path: string): boolean => statOf(path)?.isDirectory() ?? false
export const isFile = (path: string): boolean => statOf(path)?.isFile() ?? false

export const listFolder = (path: string): Dirent[] =>
  orNothing(() => readdirSync(path, { withFileTypes: true })) ?? []
export const listNames = (path: string): string[] => listFolder(path).map(({ name }) => name)

export const textOf = (path: string): string | undefined => orNothing(() => readFileSync(path, 'utf8'))
export const jsonOf = (path: string): unknown => orNothing(() => JSON.parse(readFileSync(path, 'utf8')))

/** The only sub-folder of a folder, as archives often have one; files beside it do not count. */
export function uniqueSubdir(folder: string): string | undefined {
  const [first, ...others] = listFolder(folder).filter((entry) => entry.isDirectory())
  return first && others.length === 0 ? join(folder, first.name) : undefined
}

/** The files of a folder and of `depth` levels below it, depth first. Links to folders are not followed. */
export function* walkFiles(
  folder: string,
  depth: number,
  enters: (name: string) => boolean,
): Generator<string> {
  for (const entry of listFolder(folder)) {
    const path = join(folder, entry.name)
    if (!entry.isDirectory()) yield path
    else if (depth > 0 && enters(entry.name)) yield* walkFiles(path, depth - 1, enters)
  }
}

function orNothing<T>(look: () => T): T | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}
