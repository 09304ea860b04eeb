/**
 * Folders among the system's temporary ones. Their names tell whose they are: only one process uses a data folder at a
 * time, so what an earlier one has left is nobody's.
 */
import { hash } from 'node:crypto'
import { lstat, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { getUserDataPath } from './getUserDataPath.ts'

/** Whoever makes it removes it. */
export const makeTempFolder = (kind: string): Promise<string> =>
  mkdtemp(join(tmpdir(), `${kind}${ownerMark()}`))

/** Whether a killed process of this data folder has left it behind. */
export async function isOrphan(folder: string): Promise<boolean> {
  if (!basename(folder).includes(ownerMark())) return false
  const stat = await lstat(folder).catch(() => undefined)
  return stat?.isDirectory() === true && stat.mtimeMs < performance.timeOrigin
}

/** Removes all orphans but those of one kind. */
export async function removeOrphans(keptKind: string): Promise<void> {
  for (const name of await readdir(tmpdir()).catch(() => [])) {
    const folder = join(tmpdir(), name)
    if (name.startsWith(`${keptKind}-`) || !(await isOrphan(folder))) continue
    await rm(folder, { recursive: true, force: true }).catch((error) =>
      console.warn(`[Files] ${folder} was left behind:`, errorText(error)),
    )
  }
}

const ownerMark = () => `-${hash('sha256', getUserDataPath()).slice(0, 12)}-`
