/** The files of a project as the explorer lists them. */

import { readdir } from 'node:fs/promises'
import { sep } from 'node:path'
import type { ProjectFileEntry } from '@larkspan/core/types/project.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { shareBehind } from '@larkspan/system/networkPaths.ts'
import { paced } from '@larkspan/system/paced.ts'
import { isTemporarySibling } from '@larkspan/system/writeStoredFile.ts'

const GENERATED_FOLDERS = new Set(['build', 'node_modules', 'dist'])

export const isHiddenFolder = (name: string): boolean => name.startsWith('.') || GENERATED_FOLDERS.has(name)
/** A worktree and a submodule have a file `.git`, and one word typed into it breaks the repository. */
export const isHiddenFile = (name: string): boolean =>
  name === '.git' || name === 'compile_commands.json' || isTemporarySibling(name)

/**
 * Sketches first, then headers, then the rest, each by name; a folder stands in the list only when it is empty.
 * What cannot be examined is left out. Rejects only when the project's own folder cannot be listed.
 */
export async function scanProjectFiles(folder: string): Promise<ProjectFileEntry[]> {
  const entries = await scanFolder(folder.endsWith(sep) ? folder : folder + sep, '')
  const { compare } = new Intl.Collator()
  return entries.sort((one, other) => rank(one.name) - rank(other.name) || compare(one.name, other.name))
}

async function scanFolder(root: string, prefix: string): Promise<ProjectFileEntry[]> {
  const found: ProjectFileEntry[][] = []
  for await (const child of paced(await readdir(root + prefix, { withFileTypes: true }))) {
    const { name } = child
    const relativePath = prefix + name
    const path = root + relativePath
    const isLink = child.isSymbolicLink() || undefined
    // What lies on another computer is shown, but not looked at: a stranger's link would have Windows sign in there.
    if (isLink && shareBehind(path)) {
      found.push([{ name, path, relativePath, size: 0, isDir: true, isLink }])
      continue
    }
    const stat = statOf(path) // nothing for a dangling link, or a file that a build has just removed
    if (!stat || (stat.isDirectory() ? isHiddenFolder(name) : isHiddenFile(name))) continue
    // A link to a folder is shown but never entered: it may lead out of the project, or in a circle.
    const inside = child.isDirectory() ? await scanFolder(root, relativePath + sep).catch(() => []) : []
    const isDir = stat.isDirectory()
    found.push(
      inside.length > 0 ? inside : [{ name, path, relativePath, size: isDir ? 0 : stat.size, isDir, isLink }],
    )
  }
  return found.flat()
}

const rank = (name: string) => (name.endsWith('.ino') ? 0 : name.endsWith('.h') ? 1 : 2)
