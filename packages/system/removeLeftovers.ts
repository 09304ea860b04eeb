/** Clears away the temporary siblings that `writeStoredFile` leaves when the program is killed in mid-write. */
import { lstat, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { isTemporarySibling } from './writeStoredFile.ts'

/** Looks `depth` levels down, never through a link. A sibling younger than this process may be in use, and stays. */
export async function removeLeftovers(
  folder: string,
  depth: number,
  enters: (name: string) => boolean = () => true,
): Promise<void> {
  // A folder that is gone or closed to us holds nothing that we wrote.
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isFile() && isTemporarySibling(entry.name)) await removeIfOld(path)
    else if (entry.isDirectory() && depth > 0 && enters(entry.name))
      await removeLeftovers(path, depth - 1, enters)
  }
}

async function removeIfOld(path: string): Promise<void> {
  try {
    if ((await lstat(path)).mtimeMs < performance.timeOrigin) await rm(path)
  } catch (error) {
    console.warn(`[Files] ${path} was left behind:`, errorText(error))
  }
}
