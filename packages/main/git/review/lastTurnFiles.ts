/**
 * The files of a session's last turn, until the user has reviewed it. Review, rejection and staging all start here, so
 * their hunks have the same ids.
 */
import { buildHunks } from '@larkspan/core/diff/hunks.ts'
import { type ReviewFile, selectionKeys } from '@larkspan/core/git/review.ts'
import { type FileEdit, mergeFileChanges } from '@larkspan/engine/changes/FileChange.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { isSameContent, type Snapshot, safeReadFile } from '@larkspan/engine/changes/snapshots.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { say } from '../../base/say.ts'
import { textOfBytes } from '../workingFile.ts'

export interface TurnFile {
  view: ReviewFile
  /** What was on the disk before the turn, byte for byte. */
  original: Snapshot
  /** The two sides, unless the file is binary or deleted. */
  texts?: { before: string; after: string }
}

/** `nameOf` gives the name under which a file is shown; it is part of each hunk's id. */
export function lastTurnFiles(sessionId: string, nameOf: (absPath: string) => string): TurnFile[] {
  const { changes = [], isReviewed } = fileChangeTracker.getLastTurnChanges(sessionId) ?? {}
  if (isReviewed) return []
  const originalOf = ({ path, before }: FileEdit) =>
    changes.find((each): each is FileEdit => each.kind === 'file' && each.path === path)?.onDisk?.before ??
    before
  const hasGoneWithFolder = ({ path }: FileEdit) =>
    changes.findLast((each) => within(each.path, path))?.kind === 'folder'
  return mergeFileChanges(changes)
    .filter((change) => change.kind === 'file')
    .filter((edit) => !hasGoneWithFolder(edit))
    .filter(({ before, after }) => before !== null || after !== null)
    .map((edit) => ({ ...describe(edit, nameOf(edit.path)), original: originalOf(edit) }))
    .filter(({ texts, original }) => !texts || original === null || texts.before !== texts.after)
}

/** Not when the user has taken all of it back since, as by an undo in the editor or in a terminal. */
export const isStanding = ({ view, original }: TurnFile): boolean =>
  !isSameContent(safeReadFile(view.absPath), original)

/** An id that no hunk has comes from an older review. Acting on it would take back hunks that nobody has rejected. */
export function assertCurrentSelection(files: TurnFile[], keepIds: string[]): void {
  const known = new Set(files.flatMap(({ view }) => selectionKeys(view)))
  if (keepIds.some((id) => !known.has(id))) throw new Error(say('git.review.stale'))
}

function describe(edit: FileEdit, relPath: string): Omit<TurnFile, 'original'> {
  const [before, after] = [textOf(edit.before), textOf(edit.after)]
  const deleted = edit.after === null
  const binary = before === undefined || after === undefined
  const texts = binary || deleted ? undefined : { before, after }
  const hunks = texts ? buildHunks(relPath, texts.before, texts.after) : []
  const addLines = hunks.flatMap(({ replaceLines }) => replaceLines).length
  const delLines = hunks.flatMap(({ locateLines }) => locateLines).length
  return { view: { relPath, absPath: edit.path, binary, deleted, hunks, addLines, delLines }, texts }
}

const textOf = (side: Snapshot) => (side instanceof Uint8Array ? textOfBytes(side) : (side ?? ''))
