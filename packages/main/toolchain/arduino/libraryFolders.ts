import { dirname, join } from 'node:path'
import { findProjectRoot } from '@larkspan/engine/sketch/sketchPaths.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'

/**
 * What to name to the CLI, which by itself knows the workspace's libraries alone: whoever comes from the Arduino IDE has
 * theirs beside the sketches. The workspace's are named first, so that what was just installed wins.
 */
export function libraryFolders(sketchDir: string): string[] {
  const [known, beside] = [getWorkspacePath(), dirname(findProjectRoot(sketchDir))].map((folder) =>
    join(folder, 'libraries'),
  )
  return isFolder(beside!) && beside !== known ? [known!, beside!] : []
}
