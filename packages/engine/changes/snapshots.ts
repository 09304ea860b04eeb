/** A file's content in a form from which it can be written back byte for byte. Nothing here throws. */
import { isUtf8 } from 'node:buffer'
import { join } from 'node:path'
import { bytesOf, listFolder, statOf } from '@larkspan/system/lookAround.ts'

/** UTF-8 text with its byte-order mark, any other bytes, or null for a file that is not there. */
export type Snapshot = string | Uint8Array | null

/** By the path below the folder, with "/" between its segments. */
export type FolderSnapshot = Record<string, Snapshot>

/** Of one file or folder. Every record is held in memory, and written again after each turn of its session. */
export const MAX_SNAPSHOT_BYTES = 64 * 1024 * 1024
const SNIFFED_BYTES = 8192

/** Null too for what is unreadable, too large or no regular file. */
export function safeReadFile(path: string): Snapshot {
  const bytes = bytesOf(path, MAX_SNAPSHOT_BYTES)
  return bytes ? snapshotOf(bytes) : null
}

export const snapshotOf = (bytes: Buffer): string | Uint8Array =>
  isUtf8(bytes) && !bytes.subarray(0, SNIFFED_BYTES).includes(0) ? bytes.toString() : bytes

export function isSameContent(one: Snapshot, other: Snapshot): boolean {
  if (one instanceof Uint8Array && other instanceof Uint8Array) return Buffer.compare(one, other) === 0
  return one === other
}

/** All that lies below a folder, but for the folders. Only a regular file has a size: a link may lead anywhere. */
export function* listEntries(folder: string, prefix = ''): Generator<{ name: string; size?: number }> {
  for (const entry of listFolder(join(folder, prefix))) {
    const name = prefix + entry.name
    if (entry.isDirectory()) yield* listEntries(folder, `${name}/`)
    else yield { name, size: entry.isFile() ? statOf(join(folder, name))?.size : undefined }
  }
}

/** Whether the folder holds the recorded files and no others. */
export function folderMatches(folder: string, before: FolderSnapshot): boolean {
  const recorded = new Map(Object.entries(before))
  for (const { name } of listEntries(folder)) {
    const content = recorded.get(name) ?? null
    if (content === null || !isSameContent(content, safeReadFile(join(folder, name)))) return false
    recorded.delete(name)
  }
  return [...recorded.values()].every((content) => content === null)
}
