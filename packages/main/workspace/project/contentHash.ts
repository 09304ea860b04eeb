import { hash } from 'node:crypto'
import { join } from 'node:path'
import { bytesOf, stampOf } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'

const known = new Map<string, { stamp: string; digest: string }>()

/**
 * Of a project's file; nothing for one that is huge, leads out of the project or cannot be read. Models can be large,
 * so a file is read again only when its time or its size has changed.
 */
export function contentHash(root: string, file: string): string | undefined {
  const path = join(root, file)
  const stamp = stampOf(path)
  const before = known.get(path)
  if (before && before.stamp === stamp) return before.digest
  const bytes = staysWithin(root, path) ? bytesOf(path) : undefined
  if (!stamp || !bytes) return undefined
  const digest = hash('sha1', bytes)
  known.set(path, { stamp, digest })
  return digest
}
