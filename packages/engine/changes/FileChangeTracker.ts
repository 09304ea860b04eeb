/**
 * Records what each turn does to the files, so that it can be undone, redone and rewound. Every operation is
 * synchronous, saves what it has changed, and never throws.
 */
import { join, resolve } from 'node:path'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import type { Language } from '@larkspan/core/i18n/lookup.ts'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { BatchSummary, RevertResult } from '@larkspan/core/types/fileChanges.ts'
import { BatchList } from './BatchList.ts'
import { type FileChange, linesChangedBy, summarizeBatch, type TurnBatch } from './FileChange.ts'
import { type Direction, moveChange } from './moveChange.ts'
import { type Snapshot, safeReadFile } from './snapshots.ts'
import { readTurns, writeTurnsFile } from './turnsFile.ts'

/** In place of a message's id: the conversation has no message left. */
const NO_MESSAGE = '__clear__'

export interface StepOptions {
  /** False moves the turn and leaves the files as they are. */
  applyFiles?: boolean
  /** Only a turn of these messages is meant: undoing a mere question must not take back the edit before it. */
  userMessageIds?: readonly string[]
}

const PERSIST_PAUSE_MS = 100
/** With a deleted folder on record a write takes long, and the whole program waits for it. */
const PAUSE_PER_WRITE = 20

export class FileChangeTracker {
  /** In which a result says why a file was skipped. */
  language: () => Language = () => 'zh-CN'
  /** Hears of each change to a running turn. */
  onChange: (batch: TurnBatch) => void = () => {}

  readonly #batches = new BatchList()
  readonly #redoBatches = new BatchList()
  /** What the last rewind has taken back. */
  readonly #redoRange = new BatchList()
  /** Turns whose messages were cut from the conversation, which may yet be restored. */
  readonly #parked = new BatchList()
  /** For the message of a turn that changed nothing: the message of the last one that did. */
  readonly #batchBefore = new Map<string, string>()
  /** A turn that was stopped may end after the next has begun, so several can be open. */
  readonly #open = new Set<TurnBatch>()
  readonly #justPersisted = new Set<TurnBatch>()
  #current: TurnBatch | undefined
  #turnsDir = ''

  /** Without it nothing is saved. */
  setTurnsDir(folder: string): void {
    this.#turnsDir = folder
  }

  /** What was undone or rewound cannot be brought back after this. */
  startTurn({
    sessionId = '',
    userMessageId = '',
  }: {
    sessionId?: string
    userMessageId?: string
  } = {}): TurnBatch {
    this.#current = { sessionId, userMessageId, changes: [] }
    this.#open.add(this.#current)
    this.#parked.clear(sessionId)
    this.#persist([...this.#redoBatches.clear(sessionId), ...this.#redoRange.clear()])
    return this.#current
  }

  /** Outside a turn nothing is recorded. */
  track(change: FileChange): void {
    this.recorder()(change)
  }

  /** Records into the turn that is running now, and into no later one. */
  recorder(): (change: FileChange) => void {
    const batch = this.#current
    return (change) => {
      if (!batch || !this.#open.has(batch)) return
      batch.changes.push(change)
      this.onChange(batch)
      this.#persistOpen(batch)
    }
  }

  /** Closes the given turn, or else the running one. A turn that is closed already stays as it is. */
  endTurn(batch = this.#current): void {
    if (!batch || !this.#open.delete(batch)) return
    if (batch === this.#current) this.#current = undefined
    if (batch.changes.length > 0) this.#addTo(this.#batches, [batch])
    else this.#batchBefore.set(batch.userMessageId, this.#newestOf(batch.sessionId)?.userMessageId ?? '')
  }

  /** Replaces what is known of a session by the content of its turns file; without one, by nothing. */
  loadSessionTurns(sessionId: string, document?: unknown): void {
    if (!SESSION_ID_RE.test(sessionId)) return
    for (const list of [this.#batches, this.#redoBatches, this.#redoRange, this.#parked])
      list.clear(sessionId)
    const { batches, redo, redoRange } = readTurns(document, sessionId)
    // A turn that is still open joins them when it ends.
    const open = this.#openOf(sessionId)
    this.#batches.add(batches.filter(({ userMessageId }) => !open.some(startedBy(userMessageId))))
    this.#redoBatches.add(redo)
    this.#redoRange.add(redoRange)
  }

  getSessionBatches(sessionId: string): BatchSummary[] {
    return this.#batches.of(sessionId).map(summarizeBatch)
  }

  getLastTurnChanges(sessionId: string): TurnBatch | undefined {
    return this.#newestOf(sessionId)
  }

  /** After the user has rejected some of the last turn's hunks and the file was written. */
  updateLastTurnChangeAfter(sessionId: string, filePath: string, after: Snapshot): boolean {
    const batch = this.#newestOf(sessionId)
    const change = batch?.changes.findLast(
      ({ kind, path }) => kind === 'file' && resolve(path) === resolve(filePath),
    )
    if (!batch || change?.kind !== 'file') return false
    const onDisk = change.onDisk && { ...change.onDisk, after: safeReadFile(filePath) }
    batch.changes[batch.changes.lastIndexOf(change)] = { ...change, after, onDisk }
    this.#persist([batch])
    return true
  }

  markReviewed(batch: TurnBatch): void {
    batch.isReviewed = true
    this.#persist([batch])
  }

  /** A turn that still runs is closed first. Without a session, the newest turn of any. */
  undoLastTurn(sessionId?: string, options: StepOptions = {}): RevertResult {
    this.endTurn()
    return this.#moveLast('undo', this.#batches, this.#redoBatches, sessionId, options)
  }

  redoLastTurn(sessionId?: string, options: StepOptions = {}): RevertResult {
    return this.#moveLast('redo', this.#redoBatches, this.#batches, sessionId, options)
  }

  /** Takes back the turn of a message and all later ones. */
  rewindCode(sessionId: string, targetUserMessageId: string): RevertResult {
    this.endTurn()
    const batches = this.#batches.of(sessionId)
    const first = batches.findLastIndex(startedBy(targetUserMessageId))
    if (first < 0) return { ...untouched('no-target'), droppedTurns: 0 }
    const range = this.#batches.remove(batches.slice(first))
    const result = this.#moveFiles('undo', range)
    this.#persist(this.#redoRange.clear())
    this.#addTo(this.#redoRange, range)
    return { ...result, droppedTurns: range.length }
  }

  /** Makes again what the session's last rewind has taken back. */
  redoRewind(sessionId: string): RevertResult {
    const range = this.#redoRange.clear(sessionId)
    if (range.length === 0) return { ...untouched('no-range'), droppedTurns: 0 }
    const result = this.#moveFiles('redo', range)
    this.#addTo(this.#batches, range)
    return { ...result, droppedTurns: range.length }
  }

  /** Follows a conversation that now ends with this message's turn, and says how many turns that took away. */
  keepBatchesUpTo(sessionId: string, userMessageId: string): number {
    const kept = this.#batches.of(sessionId)
    const all = [...kept, ...this.#parked.of(sessionId)]
    const own = all.findLastIndex(startedBy(userMessageId))
    const last = own >= 0 ? own : all.findLastIndex(startedBy(this.#batchBefore.get(userMessageId)))
    // A message without a turn of its own can bring turns back, but takes none away.
    if (own < 0 && last < kept.length && userMessageId !== NO_MESSAGE) return 0
    this.#batches.clear(sessionId)
    this.#parked.clear(sessionId)
    this.#batches.add(all.slice(0, last + 1))
    this.#parked.add(all.slice(last + 1))
    this.#persist(all)
    return kept.slice(last + 1).length
  }

  /** Forgets the turn of a message and all later ones for good, and says how many they were. */
  truncateBatches(sessionId: string, targetUserMessageId: string): number {
    const batches = this.#batches.of(sessionId)
    const first = batches.findIndex(startedBy(targetUserMessageId))
    if (first < 0) return 0
    const dropped = this.#batches.remove(batches.slice(first))
    this.#redoBatches.clear(sessionId)
    this.#parked.clear(sessionId)
    this.#persist([...dropped, ...this.#redoRange.clear()])
    return dropped.length
  }

  #newestOf(sessionId: string): TurnBatch | undefined {
    return this.#batches.of(sessionId).at(-1)
  }

  /** So that a turn which a crash cuts short can be rewound too. A burst of changes is written at its start and after it. */
  #persistOpen(batch: TurnBatch): void {
    if (this.#justPersisted.has(batch)) return
    this.#justPersisted.add(batch)
    const startedAt = performance.now()
    this.#persist([batch])
    const pauseMs = PAUSE_PER_WRITE * (performance.now() - startedAt)
    const count = batch.changes.length
    setTimeout(
      () => {
        this.#justPersisted.delete(batch)
        if (this.#open.has(batch) && batch.changes.length > count) this.#persistOpen(batch)
      },
      Math.max(PERSIST_PAUSE_MS, pauseMs),
    ).unref()
  }

  #openOf(sessionId: string): TurnBatch[] {
    return [...this.#open].filter((batch) => batch.sessionId === sessionId && batch.changes.length > 0)
  }

  #moveLast(
    direction: Direction,
    from: BatchList,
    to: BatchList,
    sessionId: string | undefined,
    { applyFiles = true, userMessageIds }: StepOptions,
  ): RevertResult {
    const last = from.of(sessionId || undefined).at(-1)
    if (!last || userMessageIds?.includes(last.userMessageId) === false) return untouched('no-batch')
    const moved = from.remove([last])
    const result = applyFiles ? this.#moveFiles(direction, moved) : untouched('no-files')
    this.#addTo(to, moved)
    return result
  }

  #moveFiles(direction: Direction, batches: TurnBatch[]): RevertResult {
    const result: RevertResult = { ok: true, reverted: [], skipped: [] }
    const changes = batches.flatMap((batch) => batch.changes)
    for (const change of direction === 'undo' ? changes.toReversed() : changes) {
      const { path } = change
      const outcome = moveChange(change, direction)
      if (outcome.refusal) {
        result.skipped.push({
          path,
          reason: tMain(outcome.refusal, this.language(), { error: outcome.error ?? '' }),
        })
      } else {
        const { skippedHunks } = outcome
        const byHunks = skippedHunks !== undefined && { partial: skippedHunks > 0, skippedHunks }
        result.reverted.push({ path, linesChanged: linesChangedBy(change), ...byHunks })
      }
    }
    return result
  }

  #addTo(list: BatchList, batches: TurnBatch[]): void {
    list.add(batches)
    this.#persist(batches)
  }

  /** Saves the sessions to which these batches belong. */
  #persist(batches: TurnBatch[]): void {
    for (const id of new Set(batches.map(({ sessionId }) => sessionId))) {
      if (!this.#turnsDir || !SESSION_ID_RE.test(id)) continue
      const turns = {
        batches: [...this.#batches.of(id), ...this.#openOf(id)],
        redoRange: this.#redoRange.of(id),
        redo: this.#redoBatches.of(id),
      }
      try {
        writeTurnsFile(join(this.#turnsDir, `${id}.json`), turns)
      } catch (error) {
        console.warn('[FileChangeTracker] persistSession 失败:', errorText(error))
      }
    }
  }
}

/** Serves the chats. A background or scheduled run makes one of its own. */
export const fileChangeTracker = new FileChangeTracker()

const startedBy = (messageId: string | undefined) => (batch: TurnBatch) => batch.userMessageId === messageId

const untouched = (reason: RevertResult['reason']): RevertResult => ({
  ok: true,
  reverted: [],
  skipped: [],
  reason,
})
