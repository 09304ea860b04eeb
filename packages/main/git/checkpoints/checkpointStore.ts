/** Where a project's checkpoints lie, and their index: newest first, written whole, never written over unread. */
import { hash, randomBytes } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { CheckpointView } from '@larkspan/core/git/checkpoint.ts'
import { expecting, fields, number, oneOf, orElse, soundEntries, text } from '@larkspan/core/json/checks.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { jsonOf, statOf } from '@larkspan/system/lookAround.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { setAside } from '../../base/damagedFiles.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { say } from '../../base/say.ts'

const INDEX_FILE = 'checkpoints.json'
const MAX_RECORDS = { turn: 50, 'pre-restore': 20 }

export interface CheckpointRecord extends CheckpointView {
  commit: string
  /** The snapshot itself: two records with one tree are the same state. */
  tree: string
  /** The rules by which files of the folder are not in it. The oldest checkpoints have no such note. */
  leftOut?: string
}

export interface CheckpointIndex {
  root: string
  records: CheckpointRecord[]
  /** The file could be neither read nor set aside. */
  loadFailed?: boolean
}

const filled = expecting<string>('a text', (value) => typeof value === 'string' && value !== '')
const optional = orElse(filled, undefined)
const storedRecord = fields({
  id: filled,
  commit: filled,
  tree: filled,
  leftOut: orElse(text, undefined),
  createdAt: orElse(number, 0),
  kind: orElse(oneOf('turn', 'pre-restore'), 'turn'),
  label: optional,
  fileCount: orElse(number, 0),
  sessionId: optional,
  userMessageId: optional,
  warning: optional,
})
const storedIndex = orElse(
  fields({ root: optional, records: orElse(soundEntries(storedRecord), []) }),
  undefined,
)

/** Spellings of a path that differ in case share a folder, unless the disk holds them as two projects. */
export function checkpointDir(root: string): string {
  const path = resolve(root)
  const [shared, own] = [folderFor(path.toLowerCase()), folderFor(`exactly:${path}`)]
  if (existsSync(own)) return own
  const index = jsonOf(join(shared, INDEX_FILE))
  return isRecord(index) && typeof index.root === 'string' && isAnotherFolder(index.root, path) ? own : shared
}

/** Ids of one project sort by time. */
export const newCheckpointId = (): string =>
  `ck_${Date.now().toString(36).padStart(9, '0')}_${randomBytes(3).toString('hex')}`

/** Never throws: unsound records are dropped, and a damaged file is set aside. */
export function readCheckpointIndex(root: string): CheckpointIndex {
  const path = join(checkpointDir(root), INDEX_FILE)
  const empty = { root: resolve(root), records: [] }
  try {
    const stored = storedIndex(JSON.parse(readFileSync(path, 'utf8')))
    const records = (stored?.records ?? []).map((record) => ({
      ...record,
      label:
        record.label ??
        say(record.kind === 'turn' ? 'git.checkpoint.label.aiEdit' : 'git.checkpoint.label.preRestore'),
    }))
    return { root: stored?.root ?? empty.root, records }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return empty
    return { ...empty, loadFailed: !setAside(path, 'checkpoints', error) }
  }
}

/** Writes the index with a new first record, and answers the old records that no longer fit. */
export function addCheckpointRecord(
  root: string,
  index: CheckpointIndex,
  record: CheckpointRecord,
): CheckpointRecord[] {
  const all = [record, ...index.records]
  const dropped = Object.entries(MAX_RECORDS).flatMap(([kind, max]) =>
    all.filter((each) => each.kind === kind).slice(max),
  )
  const records = all.filter((each) => !dropped.includes(each))
  writeStoredJson(join(checkpointDir(root), INDEX_FILE), { version: 1, root: index.root, records })
  return dropped
}

export const toRecordView = ({
  commit: _commit,
  tree: _tree,
  leftOut: _leftOut,
  ...view
}: CheckpointRecord): CheckpointView => view

function folderFor(name: string): string {
  const digest = hash('sha1', name)
  return join(getUserDataPath(), 'checkpoints', `ck${digest.slice(0, 16)}`)
}

function isAnotherFolder(other: string, path: string): boolean {
  const [theirs, ours] = [statOf(other), statOf(path)]
  return !!theirs && !!ours && (theirs.dev !== ours.dev || theirs.ino !== ours.ino)
}
