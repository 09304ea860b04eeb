import { join, relative } from 'node:path'
import { listFolder } from '@larkspan/system/lookAround.ts'

/** Very many files of git and git-lfs, which are never written to again. */
const STORED = /^(objects|lfs[\\/]objects[\\/][\da-f]{2})[\\/][\da-f]{2}$/

/** The links in a repository, or in one folder of it. Through one, git or git-lfs would write elsewhere. */
export function* linksIn(gitDir: string, folder = gitDir): Generator<string> {
  for (const entry of listFolder(folder)) {
    const path = join(folder, entry.name)
    if (entry.isSymbolicLink()) yield path
    else if (entry.isDirectory() && !STORED.test(relative(gitDir, path))) yield* linksIn(gitDir, path)
  }
}
