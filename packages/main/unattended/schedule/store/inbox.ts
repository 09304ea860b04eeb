/** What runs report to the user. An item whose patch waits is the only way to that patch: it is never dropped. */
import type { ListedInboxItem, ScheduleInboxItem } from '@larkspan/core/schedule/records.ts'
import { change, insert, rows, scalar, update } from './database.ts'
import { selectFrom } from './schema.ts'

const MAX_ITEMS = 1000
/** So that not every new item costs a trim. */
const SLACK = 100

const NEWEST_FIRST = 'ORDER BY created_at_ms DESC, rowid DESC'
const PATCH_WAITS = `kind = 'pending_change' AND EXISTS (
  SELECT 1 FROM scheduled_task_runs AS run WHERE run.id = run_id AND patch IS NOT NULL AND patch_applied_at_ms IS NULL)`

type NewItem = Pick<ScheduleInboxItem, 'runId' | 'taskId' | 'kind' | 'title' | 'body'> & { stale?: 0 | 1 }

export function addInbox(item: NewItem): void {
  insert('schedule_inbox', 'si_', { ...item, createdAtMs: Date.now() })
  if ((scalar<number>('SELECT COUNT(*) FROM schedule_inbox') ?? 0) > MAX_ITEMS + SLACK) pruneInbox(0)
}

export function listInbox(includeArchived = false): ScheduleInboxItem[] {
  const isShown = includeArchived ? 'TRUE' : 'archived_at_ms IS NULL'
  return rows(`${selectFrom('schedule_inbox')} WHERE ${isShown} OR ${PATCH_WAITS} ${NEWEST_FIRST}`)
}

export function markInboxRead(id: string): void {
  update('schedule_inbox', id, { readAtMs: Date.now() }, 'read_at_ms IS NULL')
}

export const isWayToPatch = (id: string): boolean =>
  scalar(`SELECT 1 FROM schedule_inbox WHERE id = ? AND ${PATCH_WAITS}`, id) !== undefined

/** Whatever is settled leaves a notice of its own behind, by whose kind the two are told apart. */
export function settledAs({ id, runId, kind }: ScheduleInboxItem): ListedInboxItem['settledAs'] {
  if (kind !== 'pending_change' || isWayToPatch(id)) return null
  const isDiscarded = scalar("SELECT 1 FROM schedule_inbox WHERE run_id = ? AND kind = 'no_finding'", runId)
  return isDiscarded ? 'discarded' : 'applied'
}

export function archiveInbox(id: string): void {
  update('schedule_inbox', id, { archivedAtMs: Date.now() })
}

export const unreadInboxCount = (): number =>
  scalar<number>('SELECT COUNT(*) FROM schedule_inbox WHERE read_at_ms IS NULL AND archived_at_ms IS NULL') ??
  0

export function pruneInbox(cutoffMs: number): void {
  const kept = `SELECT id FROM schedule_inbox ${NEWEST_FIRST} LIMIT ${MAX_ITEMS}`
  change(
    `DELETE FROM schedule_inbox WHERE (created_at_ms < ? OR id NOT IN (${kept})) AND NOT (${PATCH_WAITS})`,
    cutoffMs,
  )
}
