/**
 * Takes one recorded change back on the disk, or makes it again. A file is replaced whole only while it holds exactly
 * what was recorded; else only the agent's own hunks are touched, or nothing. Never throws.
 */
import { lstatSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { revertChangedHunks } from '@larkspan/core/diff/hunks.ts'
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { bytesOf, statOf } from '@larkspan/system/lookAround.ts'
import { outdateBuild } from '@larkspan/system/outdateBuild.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import type { FileChange, FileEdit, FolderDeletion } from './FileChange.ts'
import {
  type FolderSnapshot,
  folderMatches,
  isSameContent,
  listEntries,
  type Snapshot,
  safeReadFile,
} from './snapshots.ts'

export type Direction = 'undo' | 'redo'

/** Without a `refusal` the disk was changed. */
export type Outcome =
  { refusal: MainTextKey; error?: string } | { refusal?: undefined; skippedHunks?: number }

const ERROR_CHARS = 160

/**
 * Of an undo beside the user's own lines: what it has left in the file, and what it had found there, to which the redo
 * leads back. The chat offers no redo after a restart, so this is not saved.
 */
const undoneBeside = new WeakMap<FileEdit, { before: Snapshot; after: Snapshot }>()

/** With `cutShort`, all changes to the path whose undo a crash has broken off: some may be taken back already. */
export function moveChange(change: FileChange, direction: Direction, cutShort: FileChange[] = []): Outcome {
  if (change.kind === 'file') return isTakenBack(change, cutShort) ? {} : moveFile(change, direction)
  return direction === 'undo' ? rebuildFolder(change, cutShort.includes(change)) : removeFolder(change)
}

/** Whether the file is as it was before this change, or before an earlier one of them. */
function isTakenBack(change: FileEdit, cutShort: FileChange[]): boolean {
  if (!cutShort.includes(change)) return false
  const current = safeReadFile(change.path)
  const isBefore = (each: FileChange) =>
    each.kind === 'file' && isSameContent(current, (each.onDisk ?? each).before)
  const earlier = cutShort.slice(0, cutShort.indexOf(change) + 1)
  return earlier.some(isBefore) && !isSameContent(current, (change.onDisk ?? change).after)
}

function moveFile(change: FileEdit, direction: Direction): Outcome {
  const { path } = change
  const wayBack = direction === 'redo' && undoneBeside.get(change)
  undoneBeside.delete(change)
  const { before, after } = wayBack || change.onDisk || change
  const [expected, wanted] = direction === 'undo' ? [after, before] : [before, after]
  if (expected === null && isTaken(path)) return { refusal: `${direction}.inTheWay` }

  const current = safeReadFile(path)
  if (isSameContent(current, expected)) {
    const restore = () => {
      if (wanted === null) return rmSync(path, { force: true })
      writeStoredFile(path, wanted)
      if (expected === null) outdateBuild(path)
    }
    return failureOf(restore, `${direction}.failed`) ?? {}
  }
  const encoding = commonEncoding([expected, wanted, current])
  if (!encoding) return { refusal: `${direction}.notText` }
  const read = (content: Snapshot) => Buffer.from(content ?? '').toString(encoding)
  const { next, skipped } = revertChangedHunks(read(expected), read(wanted), read(current))
  if (next === read(current)) return { refusal: `${direction}.notLocated` }
  const write = () => {
    writeStoredFile(path, Buffer.from(next, encoding))
    if (direction === 'undo') undoneBeside.set(change, { before: safeReadFile(path), after: current })
  }
  return failureOf(write, `${direction}.writeFailed`) ?? { skippedHunks: skipped }
}

/**
 * In which the contents can be compared line by line, and written again; nothing for other data. Text in GBK or the like
 * is taken byte for byte, and no line of UTF-8 may come among its own.
 */
function commonEncoding(contents: Snapshot[]): BufferEncoding | undefined {
  if (contents.every((content) => typeof content === 'string')) return 'utf8'
  const isOther = (content: Snapshot) =>
    typeof content === 'string' ? /\P{ASCII}/u.test(content) : !content || content.includes(0)
  return contents.some(isOther) ? undefined : 'latin1'
}

function rebuildFolder({ path, before }: FolderDeletion, isCutShort: boolean): Outcome {
  // The turn may have written in the folder again, and an undo of that leaves it empty.
  const isFree = !isTaken(path) || isEmptyFolder(path) || (isCutShort && isPartOf(before, path))
  if (!isFree) return { refusal: 'undo.folderExists' }
  if (Object.keys(before).length === 0) return { refusal: 'undo.tooLarge' }
  const rebuild = () => {
    for (const [name, content] of Object.entries(before)) {
      if (content === null) continue
      // No old content is at stake, and waiting for the disk after each of thousands of files takes seconds.
      mkdirSync(dirname(join(path, name)), { recursive: true })
      writeFileSync(join(path, name), content)
      outdateBuild(join(path, name))
    }
  }
  return failureOf(rebuild, 'undo.folderFailed') ?? {}
}

function removeFolder({ path, before }: FolderDeletion): Outcome {
  if (!isTaken(path)) return { refusal: 'redo.folderGone' }
  if (!folderMatches(path, before)) return { refusal: 'redo.folderDiffers' }
  return failureOf(() => rmSync(path, { recursive: true }), 'redo.failed') ?? {}
}

/** Also by what has no snapshot: a file that cannot be read is still the user's. */
function isTaken(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined
  } catch {
    return false // then writing there fails too, and says why
  }
}

/** Whether nothing is there but what was recorded. The last file may be half written. */
function isPartOf(before: FolderSnapshot, folder: string): boolean {
  return [...listEntries(folder)].every(({ name }) => {
    const [there, recorded] = [bytesOf(join(folder, name)), before[name]]
    return there && recorded && Buffer.from(recorded).subarray(0, there.length).equals(there)
  })
}

const isEmptyFolder = (path: string) => statOf(path)?.isDirectory() && listEntries(path).next().done

function failureOf(write: () => void, refusal: MainTextKey): Outcome | undefined {
  try {
    write()
    return undefined
  } catch (error) {
    return { refusal, error: cutWithEllipsis(errorText(error), ERROR_CHARS) }
  }
}
