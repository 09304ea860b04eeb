/** The files in which one session's recorded turns survive a restart. */
import { appendFileSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { fields, list, maybe, number, orElse } from '@larkspan/core/json/checks.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { fieldsOf, firstText, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { mapValues } from '@larkspan/core/json/mapValues.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import type { FileChange, TurnBatch } from './FileChange.ts'
import { leave } from './presence.ts'
import type { Snapshot } from './snapshots.ts'

export type StoredTurns = Record<'batches' | 'redoRange' | 'redo' | 'gone' | 'settled', TurnBatch[]>

const readTime = orElse(maybe(number), undefined)
const readAbsences = orElse(maybe(list(fields({ from: number, to: maybe(number) }))), undefined)

/**
 * As they stand in the file. A deleted folder can be many megabytes, and the file is written again in every turn. Unlike
 * a short `Buffer`, what the encoder gives keeps no more memory alive than its own.
 */
const storedChanges = new WeakMap<FileChange, Uint8Array>()
const encoder = new TextEncoder()

/** Beside the turns file, for the list `gone`: it can be by far the longest, and changes least. */
export const goneFileOf = (turnsFile: string): string => join(dirname(turnsFile), 'gone', basename(turnsFile))

/** Without any turn there is no file. Throws what the disk says. */
export function writeTurnsFile(path: string, turns: Partial<StoredTurns>): void {
  if (Object.values(turns).every((list) => list.length === 0)) rmSync(path, { force: true })
  else writeStoredFile(path, Buffer.concat([...piecesOf(turns)]), { mode: 0o600 })
}

/** Adds what is new at the end if nothing else differs from what is saved: the file can be long, and a message waits. */
export function writeGoneFile(path: string, gone: TurnBatch[], saved: TurnBatch[]): void {
  const isMore = saved.every((batch, index) => batch === gone[index])
  const added = gone.slice(saved.length)
  if (!isMore || (saved.length === 0 && added.length > 0)) {
    writeTurnsFile(path, { gone })
  } else if (added.length > 0) {
    // The break comes first, so that a line which a power cut has left half written spoils no other.
    const line = Buffer.concat([Buffer.from('\n'), ...piecesOf({ gone: added })])
    appendFileSync(path, line, { flush: true })
  }
}

/** Each line is a document of its own. */
export const readGoneFile = (path: string, sessionId: string): TurnBatch[] =>
  (textOf(path, Infinity) ?? '').split('\n').flatMap((line) => readTurns(parseJson(line), sessionId).gone)

/** What is malformed, or another session's, is dropped piece by piece. A plain list is the undo list alone. */
export function readTurns(document: unknown, sessionId: string): StoredTurns {
  const lists = Array.isArray(document) ? { batches: document } : fieldsOf(document)
  const read = (list: unknown, isTakenBack = false): TurnBatch[] =>
    listOf(list)
      .map(fieldsOf)
      .filter((batch) => batch.sessionId === sessionId)
      .map(({ userMessageId, toldBy, startedAt, changes, isReviewed, absences, isMoving }) => {
        const id = firstText(userMessageId)
        const time = readTime(startedAt) ?? timeOfMessage(id)
        const batch = {
          sessionId,
          userMessageId: id,
          ...(typeof toldBy === 'string' && { toldBy }),
          startedAt: time,
          changes: listOf(changes).flatMap((change) => readChange(change, time)),
          ...(isReviewed === true && { isReviewed }),
          absences: readAbsences(absences),
          ...(isMoving === true && { isMoving }),
        }
        // Of a turn that is stored without times, only its list tells that its changes are not on the disk.
        const isAway = isTakenBack && !batch.absences && startedAt === undefined
        return isAway ? leave(batch) : batch
      })
  return {
    batches: read(lists.batches),
    redoRange: read(lists.redoRange, true),
    redo: read(lists.redo, true),
    gone: read(lists.gone),
    settled: read(lists.settled),
  }
}

/** The file's JSON, put together from that of the changes. */
function* piecesOf(turns: Partial<StoredTurns>): Generator<Uint8Array> {
  let opening = '{'
  for (const [name, batches] of Object.entries(turns)) {
    yield Buffer.from(`${opening}"${name}":[`)
    opening = '],'
    for (const [index, { changes, ...batch }] of batches.entries()) {
      yield Buffer.from(`${index > 0 ? ',' : ''}${JSON.stringify(batch).slice(0, -1)},"changes":[`)
      for (const [place, change] of changes.entries()) {
        if (place > 0) yield Buffer.from(',')
        const stored = storedChanges.get(change) ?? encoder.encode(JSON.stringify(storeChange(change)))
        storedChanges.set(change, stored)
        yield stored
      }
      yield Buffer.from(']}')
    }
  }
  yield Buffer.from(']}')
}

function storeChange(change: FileChange) {
  if (change.kind === 'folder') return { ...change, before: mapValues(change.before, storeSnapshot) }
  const { kind, path, before, after, at, onDisk, isRemainder } = change
  const sides = mapValues({ before, after }, storeSnapshot)
  return { kind, path, ...sides, at, onDisk: onDisk && mapValues(onDisk, storeSnapshot), isRemainder }
}

function storeSnapshot(content: Snapshot) {
  return content instanceof Uint8Array ? { __buf: Buffer.from(content).toString('base64') } : content
}

/** For a turn that is stored without a time, which would count as older than every checkpoint. */
function timeOfMessage(id: string): number | undefined {
  const [, time] = /^m_([0-9a-z]{8,9})_/.exec(id) ?? []
  return time ? Number.parseInt(time, 36) : undefined
}

function readChange(stored: unknown, turnTime: number | undefined): FileChange[] {
  const change = fieldsOf(stored)
  const { kind, path, onDisk } = change
  const at = readTime(change.at) ?? turnTime
  if (typeof path !== 'string') return []
  if (kind === 'file') {
    const marks = {
      ...(isRecord(onDisk) && { onDisk: readSides(onDisk) }),
      ...(change.isRemainder === true && { isRemainder: true }),
    }
    return [{ kind, path, at, ...readSides(change), ...marks }]
  }
  if (kind !== 'folder') return []
  return [{ kind, path, at, before: mapValues(fieldsOf(change.before), readSnapshot), after: null }]
}

function readSides({ before, after }: Record<string, unknown>) {
  return { before: readSnapshot(before), after: readSnapshot(after) }
}

function readSnapshot(stored: unknown): Snapshot {
  if (typeof stored === 'string') return stored
  const { __buf: base64 } = fieldsOf(stored)
  return typeof base64 === 'string' ? Buffer.from(base64, 'base64') : null
}
