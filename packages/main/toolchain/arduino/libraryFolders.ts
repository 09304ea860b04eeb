import { dirname, join } from 'node:path'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'

/**
 * What to name to the CLI, which by itself knows the workspace's libraries alone: whoever comes from the Arduino IDE has
 * theirs in the folder that holds the sketches. The workspace's are named first, so that what was just installed wins.
 */
export function libraryFolders(sketchDir: string): string[] {
  const known = join(getWorkspacePath(), 'libraries')
  for (let folder = dirname(sketchDir); folder !== dirname(folder); folder = dirname(folder)) {
    const found = join(folder, 'libraries')
    if (isFolder(found)) return found === known ? [] : [known, found]
  }
  return []
}

/** All in which the CLI looks for a sketch's libraries. */
export const foldersSearched = (sketchDir: string): string[] =>
  [...new Set([join(getWorkspacePath(), 'libraries'), ...libraryFolders(sketchDir)])].filter(isFolder)
