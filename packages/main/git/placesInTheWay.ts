import { lstatSync } from 'node:fs'
import { join, posix } from 'node:path'

/** What lies on the disk where these files, or the folders that hold them, are to be. */
export function placesInTheWay(root: string, paths: string[]): string[] {
  const places = paths.flatMap((path) => {
    for (const place of [...foldersOf(path), path]) {
      const stat = lstatSync(join(root, place), { throwIfNoEntry: false })
      if (!stat) break
      if (place === path || !stat.isDirectory()) return place
    }
    return []
  })
  return [...new Set(places)]
}

/** "a" and "a/b" for "a/b/c". */
export function foldersOf(path: string): string[] {
  const folder = posix.dirname(path)
  return folder === '.' ? [] : [...foldersOf(folder), folder]
}
