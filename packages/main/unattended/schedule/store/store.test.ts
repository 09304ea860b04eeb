/*
 * Runs the store on real database files in temporary folders. Three tests open a file that is
 * older, wrongly indexed or damaged; the last fills a fresh store past a limit and prunes it. The
 * connection belongs to the module and opening does nothing while there is one, so it is closed
 * after each test.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { afterEach, expect, test } from 'vitest'
import { addTask, freshStore } from '../testing/freshStore.ts'
import {
  closeScheduleStore,
  initScheduleStore,
  scheduleStoreNotReadyReason,
  transaction,
} from './database.ts'
import { addInbox, listInbox, pruneInbox } from './inbox.ts'
import { getRun, listRuns, pruneRuns, recordSkippedRun, saveRunPatch } from './runs.ts'
import { listTasks } from './tasks.ts'

afterEach(closeScheduleStore)

function reopenAfter(sql: string): void {
  const folder = tempFolder()
  initScheduleStore(folder)
  addTask()
  closeScheduleStore()
  {
    // `using` closes this second connection at the end of the block, before the store opens the
    // file again.
    using database = new DatabaseSync(join(folder, 'schedule.db'))
    database.exec(sql)
  }
  initScheduleStore(folder)
}

test('a file from before events and patches gains their columns', () => {
  reopenAfter('ALTER TABLE scheduled_tasks DROP trigger_kind; ALTER TABLE scheduled_task_runs DROP patch')
  expect(listTasks()).toMatchObject([{ name: 'Check', triggerKind: 'time' }])
})

test('a file whose index would hold the slot of a suspended run stays closed', () => {
  // The index keeps its name, so the schema's CREATE INDEX IF NOT EXISTS passes over it and only
  // the check of its text can notice.
  reopenAfter(`DROP INDEX uq_run_slot; CREATE UNIQUE INDEX uq_run_slot ON scheduled_task_runs (task_id, slot_utc_ms)
    WHERE state NOT IN ('skipped', 'interrupted')`)
  expect(scheduleStoreNotReadyReason()).toContain("'suspended'")
  // The task is still in the file, but reads find nothing while the store is closed.
  expect(listTasks()).toEqual([])
})

test('a damaged file is set aside, and a new one takes tasks', () => {
  const garbage = 'no database '.repeat(100)
  const backup = initScheduleStore(tempFolder({ 'schedule.db': garbage }))
  addTask()
  expect(listTasks()).toHaveLength(1)
  expect(readFileSync(backup!, 'utf8')).toBe(garbage)
})

test('age and surplus remove runs and items, but never the way to a patch that waits', () => {
  freshStore()
  const { id: taskId } = addTask()
  const addRun = (kind: 'found' | 'pending_change') => {
    recordSkippedRun(taskId, null, 'expired', '')
    const runId = listRuns(taskId, 1)[0]!.id
    addInbox({ runId, taskId, kind, title: '', body: null })
    return runId
  }
  const waiting = addRun('pending_change')
  saveRunPatch(waiting, 'x')
  // One transaction spares a commit for every insert.
  transaction(() => Array.from({ length: 250 }, () => addRun('found')))
  expect(listInbox()).toHaveLength(251)

  // Nothing is older than 0, so only the surplus goes: the 200 newest stay, and the waiting run,
  // which is 251st.
  pruneRuns(0)
  expect(listRuns(taskId, 999)).toHaveLength(201)
  // The comparison is strict, so the extra millisecond makes even what was written just now count
  // as old.
  pruneRuns(Date.now() + 1)
  pruneInbox(Date.now() + 1)
  expect(listRuns(taskId)).toEqual([getRun(waiting)])
  expect(listInbox()).toMatchObject([{ runId: waiting }])
})
