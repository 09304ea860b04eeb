/** What the agent did to the files in one turn, and the figures that are read from it. */
import { hunkStat, revertChangedHunks } from '@larkspan/core/diff/hunks.ts'
import type { BatchSummary } from '@larkspan/core/types/fileChanges.ts'
import { type FolderSnapshot, isSameContent, type Snapshot } from './snapshots.ts'

/** A record is never changed, only replaced. */
export interface FileEdit {
  kind: 'file'
  path: string
  before: Snapshot
  after: Snapshot
  /** When it was made. */
  at?: number
  /** Of a file in a legacy encoding: the two sides above are its text, for the review, and these are its bytes. */
  onDisk?: { before: Snapshot; after: Snapshot }
  /** What was left when the user had rejected some or all of an edit. */
  isRemainder?: boolean
}

export interface FolderDeletion {
  kind: 'folder'
  path: string
  /** Empty for what was too large to be held, be it a folder or a file: an undo can only say so. */
  before: FolderSnapshot
  after: null
  at?: number
}

export type FileChange = FileEdit | FolderDeletion

export interface TurnBatch {
  sessionId: string
  /** Of the message that started the turn. */
  userMessageId: string
  /** The request whose reply tells of the changes, when a second try has taken them over. */
  toldBy?: string
  /** Turns that come back take their places by it. */
  startedAt?: number
  /** In the order in which they were made; a path may stand several times. */
  changes: FileChange[]
  /** The user has chosen what stays of it. */
  isReviewed?: boolean
  /** When it was not on the disk: each time from its undo until it came back, which the last may not yet have done. */
  absences?: { from: number; to?: number }[]
  /** Its files are being moved. When this is read from the disk a crash came between, and each may be at either end. */
  isMoving?: boolean
}

/** The deleted folders, then one record for each file, from before its first change to after its last. */
export function mergeFileChanges(changes: readonly FileChange[] = []): FileChange[] {
  const files = new Map<string, FileEdit>()
  for (const change of changes.filter((each) => each.kind === 'file')) {
    const { path, after } = change
    const earlier = files.get(path)
    files.set(path, {
      kind: 'file',
      path,
      before: earlier ? beforeBoth(earlier, change) : change.before,
      after,
    })
  }
  return [...changes.filter(({ kind }) => kind === 'folder'), ...files.values()]
}

/** Without what changes nothing: the user has rejected it, or a later change has made the file what it was. */
export function standingChanges(changes: readonly FileChange[]): FileChange[] {
  const isStanding = ({ kind, before, after }: FileChange) =>
    kind === 'folder' || !isSameContent(before, after)
  const changed = new Set(
    mergeFileChanges(changes)
      .filter(isStanding)
      .map(({ path }) => path),
  )
  return changes.filter((change) => isStanding(change) && changed.has(change.path))
}

/** With what the user has written between the two, which would else count as the agent's. */
function beforeBoth({ before, after }: FileEdit, { before: between }: FileEdit): Snapshot {
  if (between === after || typeof between !== 'string') return before
  if (after === null) return between
  if (before instanceof Uint8Array || after instanceof Uint8Array) return before
  return revertChangedHunks(after, before ?? '', between).next || before
}

/** A rough figure: by how many lines the change made the file longer or shorter. */
export function linesChangedBy(change: FileChange): number {
  if (change.kind === 'folder') return sum(Object.values(change.before).map(countLines))
  return Math.abs(countLines(change.before) - countLines(change.after))
}

/** The added and removed lines are left out unless they are exact for every change. */
export function summarizeBatch({ userMessageId, startedAt, changes }: TurnBatch): BatchSummary {
  const stats = changes.flatMap(({ before, after }) => hunkStat(before, after) ?? [])
  return {
    userMessageId,
    startedAt,
    fileCount: changes.length,
    linesChanged: sum(changes.map(linesChangedBy)),
    paths: [...new Set(changes.map(({ path }) => path))],
    ...(stats.length === changes.length && {
      added: sum(stats.map(({ added }) => added)),
      removed: sum(stats.map(({ removed }) => removed)),
    }),
  }
}

const countLines = (content: Snapshot) => (typeof content === 'string' ? content.split('\n').length : 0)
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)
