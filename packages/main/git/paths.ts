/** Paths as git prints them against paths as the user opened them: git resolves links, the user does not. */
import { basename, dirname, join, resolve, sep } from 'node:path'
import { pathOnDisk, within } from '@larkspan/system/pathGuard.ts'

export const samePath = (a: string, b: string): boolean => pathOnDisk(resolve(a)) === pathOnDisk(resolve(b))

/** The path from the root, with "/"; the empty text for the root itself, nothing for a path outside it. */
export function absToRepoRel(root: string, abs: string): string | null {
  const [top, path] = [resolve(root), resolve(abs)]
  return below(top, path) ?? below(pathOnDisk(top), join(pathOnDisk(dirname(path)), basename(path)))
}

function below(root: string, path: string): string | null {
  return within(root, path) ? path.slice(root.length).split(sep).filter(Boolean).join('/') : null
}
