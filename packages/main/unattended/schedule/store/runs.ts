/** The stored runs, from the claim of a slot to the patch that waits for the user. */
import { randomUUID } from 'node:crypto'
import type { ListedTask, ScheduledRun, SkipReason } from '@larkspan/core/schedule/records.ts'
import { insert, rows, scalar, transaction, update } from './database.ts'
import { OCCUPYING_PREDICATE, RUN_TIME, selectFrom } from './schema.ts'
import { type TaskPatch, updateTask } from './tasks.ts'

const MAX_PENDING_COUNTED = 20
const MAX_RUNS_PER_TASK = 200
const LEASE_MS = 15 * 60_000

const RUNS = selectFrom('scheduled_task_runs')
const NEWEST_FIRST = `ORDER BY ${RUN_TIME} DESC, rowid DESC`
const PATCH_WAITS = "state != 'running' AND patch IS NOT NULL AND patch_applied_at_ms IS NULL"

const ownerBootId = randomUUID()

type Claim = { ok: true; runId: string } | { ok: false; reason: 'already_running' | 'duplicate_slot' }

/** The only way in which a run begins. The task changes in the same transaction, so the two never disagree. */
export function claimTaskRun(
  taskId: string,
  slotUtcMs: number | null,
  advance: TaskPatch = {},
  event: string | null = null,
): Claim {
  const has = (condition: string, ...values: (number | null)[]) =>
    scalar(`SELECT 1 FROM scheduled_task_runs WHERE task_id = ? AND ${condition}`, taskId, ...values)

  return transaction((): Claim => {
    if (has("state = 'running'")) return { ok: false, reason: 'already_running' }
    if (has(`slot_utc_ms = ? AND ${OCCUPYING_PREDICATE}`, slotUtcMs))
      return { ok: false, reason: 'duplicate_slot' }
    const now = Date.now()
    updateTask(taskId, { ...advance, lastRunAtMs: now })
    const runId = insert('scheduled_task_runs', 'sr_', {
      taskId,
      slotUtcMs,
      event,
      state: 'running',
      attempt: countRunsForSlot(taskId, slotUtcMs) + 1,
      ownerBootId,
      leaseExpiresMs: now + LEASE_MS,
      startedAtMs: now,
      lastProgressMs: now,
    })
    return { ok: true, runId }
  })
}

export const countRunsForSlot = (taskId: string, slotUtcMs: number | null): number =>
  scalar<number>(
    'SELECT COUNT(*) FROM scheduled_task_runs WHERE task_id = ? AND slot_utc_ms IS ?',
    taskId,
    slotUtcMs,
  ) ?? 0

export function touchRunProgress(runId: string): void {
  update('scheduled_task_runs', runId, { lastProgressMs: Date.now() })
}

type Ending = Pick<
  ScheduledRun,
  'state' | 'skipReason' | 'creditsUsed' | 'tokensIn' | 'tokensOut' | 'sessionId' | 'summary' | 'error'
>

/** False when it has ended already, or is gone. The patch that it had so far goes, and its event. */
export const finishRun = (runId: string, ending: Ending): boolean =>
  update(
    'scheduled_task_runs',
    runId,
    { ...ending, patch: null, event: null, finishedAtMs: Date.now() },
    "state = 'running'",
  )

export function recordSkippedRun(
  taskId: string,
  slotUtcMs: number | null,
  skipReason: SkipReason,
  summary: string,
): void {
  insert('scheduled_task_runs', 'sr_', {
    taskId,
    slotUtcMs,
    state: 'skipped',
    skipReason,
    summary,
    finishedAtMs: Date.now(),
  })
}

export const hasSkipRunSince = (taskId: string, reason: SkipReason, sinceMs: number): boolean =>
  scalar(
    "SELECT 1 FROM scheduled_task_runs WHERE task_id = ? AND state = 'skipped' AND skip_reason = ? AND finished_at_ms >= ?",
    taskId,
    reason,
    sinceMs,
  ) !== undefined

/** For the start: only one instance of the program runs, so what is still marked as running was cut off. */
export function sweepRunningToInterrupted(): ScheduledRun[] {
  return transaction(() => {
    const cutOff = rows<ScheduledRun>(`${RUNS} WHERE state = 'running'`)
    for (const { id, skipReason } of cutOff)
      update('scheduled_task_runs', id, {
        state: 'interrupted',
        event: null,
        finishedAtMs: Date.now(),
        skipReason: skipReason ?? 'app_not_running',
      })
    return cutOff
  })
}

export const getRun = (id: string): ScheduledRun | undefined =>
  rows<ScheduledRun>(`${RUNS} WHERE id = ?`, id)[0]

export const listRuns = (taskId: string, limit = 50): ScheduledRun[] =>
  rows(`${RUNS} WHERE task_id = ? ${NEWEST_FIRST} LIMIT ?`, taskId, limit)

export const lastRunOf = (taskId: string): ListedTask['lastRun'] =>
  rows<ListedTask['lastRun']>(
    `SELECT state, started_at_ms AS startedAtMs, finished_at_ms AS finishedAtMs FROM scheduled_task_runs
     WHERE task_id = ? ${NEWEST_FIRST} LIMIT 1`,
    taskId,
  )[0] ?? null

export function saveRunPatch(runId: string, patch: string | null): void {
  update('scheduled_task_runs', runId, { patch, patchAppliedAtMs: null })
}

export const getRunPatch = (runId: string): string | undefined =>
  scalar('SELECT patch FROM scheduled_task_runs WHERE id = ?', runId)

/** For a discarded one too. True only the first time. */
export const markPatchApplied = (runId: string): boolean =>
  update('scheduled_task_runs', runId, { patchAppliedAtMs: Date.now() }, PATCH_WAITS)

export const countPendingPatches = (): number =>
  rows(`SELECT 1 FROM scheduled_task_runs WHERE ${PATCH_WAITS} LIMIT ${MAX_PENDING_COUNTED}`).length

/** Removes old runs and each task's surplus, but none whose patch waits. Answers their chat sessions. */
export function pruneRuns(cutoffMs: number): string[] {
  const surplus = `SELECT id FROM (
    SELECT id, ROW_NUMBER() OVER (PARTITION BY task_id ${NEWEST_FIRST}) AS place FROM scheduled_task_runs
  ) WHERE place > ${MAX_RUNS_PER_TASK}`
  return rows<{ session: string | null }>(
    `DELETE FROM scheduled_task_runs WHERE state != 'running' AND NOT (${PATCH_WAITS})
     AND (COALESCE(finished_at_ms, started_at_ms, 0) < ? OR id IN (${surplus})) RETURNING session_id AS session`,
    cutoffMs,
  ).flatMap(({ session }) => session || [])
}
