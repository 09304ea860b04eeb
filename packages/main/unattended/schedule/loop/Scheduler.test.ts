/** The scheduler on a real database, with a clock that the test moves. */
import { once } from 'node:events'
import { planSchedule, type ScheduleWish } from '@larkspan/core/schedule/planSchedule.ts'
import { localDateKey } from '@larkspan/core/unattended/localDateKey.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { say } from '../../../base/say.ts'
import { setExtra } from '../../../base/settings/store.ts'
import { switchTask } from '../editTasks.ts'
import { stoppedRun } from '../run/HeadlessRunResult.ts'
import { settleRun } from '../run/settleRun.ts'
import { addDailyCredits } from '../store/counters.ts'
import { change } from '../store/database.ts'
import { listInbox } from '../store/inbox.ts'
import { listRuns } from '../store/runs.ts'
import { getTask, type NewTask, updateTask } from '../store/tasks.ts'
import { addTask, freshStore } from '../testing/freshStore.ts'
import type { RunRequest } from './RunRequest.ts'
import { Scheduler } from './Scheduler.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/** The clock moves and no timer does, as in sleep. */
const jump = (ms: number) => vi.setSystemTime(Date.now() + ms)
const slotsOf = (id: string) =>
  listRuns(id)
    .map(({ slotUtcMs }) => new Date(slotUtcMs!).toISOString().slice(11, 16))
    .reverse()
    .join(' ')

function worldAt(time: string) {
  freshStore()
  change('PRAGMA synchronous = OFF')
  vi.useFakeTimers({
    now: Date.parse(time),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  const world = { isBusy: false as boolean | undefined, runMs: 1000, runs: [] as RunRequest[] }

  async function runTask(request: RunRequest) {
    const { signal } = request
    world.runs.push(request)
    await Promise.race([new Promise((done) => setTimeout(done, world.runMs)), once(signal, 'abort')])
    if (signal.reason !== 'app_quit')
      settleRun(request, { ...stoppedRun(), state: signal.aborted ? 'cancelled' : 'completed' })
  }
  function start() {
    const scheduler = new Scheduler({ runTask, mustWait: () => world.isBusy })
    onTestFinished(() => scheduler.stop())
    return scheduler
  }
  onTestFinished(() => void vi.useRealTimers())
  return Object.assign(world, { start })
}

function planned(wish: Omit<ScheduleWish, 'timezone'>, fields: Partial<NewTask> = {}): string {
  return addTask({ ...planSchedule({ ...wish, timezone: 'Europe/Berlin' }, Date.now(), 'en'), ...fields }).id
}

test.each([
  ['spring', '2026-03-28T23:45Z', '01:30', '00:00 00:30 01:00 01:30 02:00 02:30'],
  ['autumn', '2026-10-24T23:45Z', '00:30', '00:00 00:30 02:00 02:30'],
])(
  'no slot runs twice and none is lost when the clocks change in %s',
  async (_, evening, nightly, halfHourly) => {
    const world = worldAt(evening)
    world.runMs = 8 * MINUTE
    const ids = [planned({ cronExpr: '30 2 * * *' }), planned({ cronExpr: '*/30 * * * *' })]
    world.start()
    await pass(3 * HOUR + 10 * MINUTE)
    expect(ids.map(slotsOf)).toEqual([nightly, halfHourly])
    for (const id of ids) expect(getTask(id)?.nextRunAtMs).toBeGreaterThan(Date.now())
  },
)

test('a ladder grows until the run limit; a one-off task runs at its time, also after a trial', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  const ladder = planned({ backoffMinutes: [] }, { maxRuns: 4 })
  const oneOff = planned({ runAtMs: Date.now() + 30 * MINUTE })
  world.start().runNow(oneOff)
  await pass(3 * HOUR)
  expect(slotsOf(ladder)).toBe('00:01 00:06 00:21 01:21')
  expect(listRuns(oneOff).map((run) => run.slotUtcMs)).toEqual([Date.parse('2026-05-01T00:30Z'), null])
  expect([ladder, oneOff].map(getTask)).toMatchObject([{ enabled: 0 }, { enabled: 0, pausedReason: null }])
})

test('after sleep one run makes up for all slots, once the network has had time; after a week none does', async () => {
  const world = worldAt('2026-05-01T00:10Z')
  const id = planned({ cronExpr: '0 * * * *' })
  world.start()
  await pass(MINUTE)
  jump(6 * HOUR)
  await pass(MINUTE + 10_000)
  expect(world.runs).toEqual([])
  await pass(HOUR)
  expect(slotsOf(id)).toBe('01:00 07:00')
  expect(listInbox().map((item) => item.stale)).toEqual([0, 1])

  jump(8 * 24 * HOUR)
  await pass(2 * MINUTE)
  expect(listRuns(id)[0]).toMatchObject({ state: 'skipped', skipReason: 'missed_too_long' })
})

test('each run that makes up for a missed slot says so, also when the system tells its power late', async () => {
  const world = worldAt('2026-05-01T00:10Z')
  for (const _ of 'ab') planned({ cronExpr: '0 * * * *' })
  const scheduler = world.start()
  await pass(MINUTE)
  await scheduler.stop()
  jump(6 * HOUR)
  world.isBusy = undefined
  world.start()
  await pass(2 * MINUTE)
  expect(world.runs).toEqual([])
  world.isBusy = false
  await pass(2 * MINUTE)
  const makeup = { scheduledAtMs: Date.parse('2026-05-01T01:00Z') }
  expect(world.runs).toMatchObject([{ makeup }, { makeup }])
})

test('what was planned while the clock was ahead is planned anew when it is set right', async () => {
  const world = worldAt('2031-05-01T00:10Z')
  const ids = [planned({ cronExpr: '0 * * * *' }), planned({ backoffMinutes: [30] })]
  world.start()
  await pass(2 * MINUTE)
  vi.setSystemTime('2026-05-01T00:10Z')
  await pass(HOUR)
  expect(ids.map(slotsOf)).toEqual(['01:00', '00:41'])
})

test('a slot that has run does not run again when the clock is set back, and the next one is not lost', async () => {
  const world = worldAt('2026-05-01T00:50Z')
  const id = planned({ cronExpr: '0 * * * *' })
  world.start()
  await pass(20 * MINUTE)
  jump(-20 * MINUTE)
  updateTask(id, { nextRunAtMs: Date.parse('2026-05-01T01:00Z') })
  await pass(80 * MINUTE)
  expect(world.runs).toHaveLength(2)
  expect(listRuns(id).map((run) => run.skipReason)).toContain('duplicate_slot')
})

test('a due task waits for the user without spinning, and a pause is not made up', async () => {
  const world = worldAt('2026-05-01T00:59Z')
  const [waiting, paused] = [planned({ cronExpr: '0 * * * *' }), planned({ cronExpr: '0 * * * *' })]
  switchTask(paused, false)
  world.isBusy = true
  const tick = vi.spyOn(world.start(), 'tick')
  await pass(10 * MINUTE)
  expect(world.runs).toEqual([])
  expect(tick.mock.calls.length).toBeLessThan(15)

  world.isBusy = false
  switchTask(paused, true)
  await pass(5 * MINUTE)
  expect(world.runs.map(({ task }) => task.id)).toEqual([waiting])
})

test('a daily cap skips the rest of the day with one entry, and the next day runs', async () => {
  const world = worldAt(new Date(2026, 4, 1, 23, 1).toISOString())
  const id = planned({ cronExpr: '*/15 * * * *' }, { dailyCreditCap: 5 })
  addDailyCredits(localDateKey(Date.now()), id, 5)
  world.start()
  await pass(65 * MINUTE)
  expect(listRuns(id)).toMatchObject([{ state: 'completed' }, { skipReason: 'budget_exhausted' }])
})

test('a run without progress is stopped as stalled', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  world.runMs = HOUR
  world.start().runNow(planned({ cronExpr: '0 9 * * *' }))
  await pass(12 * MINUTE)
  expect(listInbox()).toMatchObject([{ kind: 'stalled' }])
})

test.each([
  ['one that only reads is tried three times', {}, 3],
  ['one that writes is not tried again', { permissionMode: 'allow' }, 1],
] as const)('of runs that were cut off, %s', async (_, fields, tries) => {
  const world = worldAt('2026-05-01T00:00Z')
  world.runMs = HOUR
  const id = planned({ runAtMs: Date.now() + 1 }, fields)
  for (let start = 0; start < 5; start++) {
    const scheduler = world.start()
    await pass(MINUTE)
    await scheduler.stop()
  }
  expect(world.runs).toHaveLength(tries)
  expect(listInbox()).toMatchObject([{ kind: 'interrupted' }])
  expect(getTask(id)).toMatchObject({ enabled: 0, pausedReason: 'failed' })
})

test('a run that was cut off begins again once its account is back', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  const id = planned({ runAtMs: Date.now() + 1 }, { maxRuns: 1 })
  const scheduler = world.start()
  await pass(500)
  await scheduler.stop()
  updateTask(id, { execPath: 'account' })
  world.start()
  await pass(2 * MINUTE)
  expect([world.runs.length, getTask(id)]).toMatchObject([1, { enabled: 1, runCount: 0 }])
  updateTask(id, { execPath: 'local' })
  await pass(2 * MINUTE)
  expect([world.runs.length, getTask(id)]).toMatchObject([2, { enabled: 0, runCount: 1 }])
})

test.each(['app_quit', 'signed_out'] as const)(
  'a run for an event that was cut off (%s) begins again, with what has happened since',
  async (reason) => {
    const world = worldAt('2026-05-01T00:00Z')
    const id = planned({ triggerKind: 'file_change' }, { maxRuns: 1 })
    const scheduler = world.start()
    for (const path of ['/ws/a.c', '/ws/b.c']) {
      scheduler.trigger({ kind: 'file_change', paths: [path] })
      await pass(400)
    }
    scheduler.stopRun(reason)
    await scheduler.stop()
    world.start()
    await pass(2 * MINUTE)
    expect(world.runs.map(({ event }) => event?.kind === 'file_change' && event.paths)).toEqual([
      ['a.c'],
      ['a.c', 'b.c'],
    ])
    expect(getTask(id)).toMatchObject({ runCount: 1, enabled: 0 })
  },
)

test('a run that was cut off is reported, and not begun again, while all tasks are switched off', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  world.runMs = HOUR
  planned({ runAtMs: Date.now() + 1 })
  const scheduler = world.start()
  await pass(MINUTE)
  setExtra('scheduleEnabled', false)
  await scheduler.stop()
  world.start()
  await pass(MINUTE)
  expect([world.runs.length, listInbox()]).toMatchObject([1, [{ kind: 'interrupted' }]])
})

test('a task is switched off by its last run, and promises no further one', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  const id = planned({ cronExpr: '0 9 * * *' }, { maxRuns: 1 })
  world.start()
  await pass(8 * HOUR)
  expect(getTask(id)).toMatchObject({ runCount: 1, enabled: 0, nextRunAtMs: null })
})

test('an event waits with every task that it concerns until that may run, and several changes are told as one', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  const ids = [
    planned({ triggerKind: 'process_exit', triggerSpec: 'other, TRAIN.py' }),
    planned({ triggerKind: 'file_change', triggerSpec: '*.c' }),
    planned({ triggerKind: 'file_change' }),
  ]
  const heard = (id?: string) =>
    world.runs.flatMap(({ task, event }) =>
      task.id === id ? [event?.kind === 'file_change' ? event.paths.join() : event?.kind] : [],
    )
  const save = (name: string) => scheduler.trigger({ kind: 'file_change', paths: [`/ws/${name}`] })
  const first = world.start()
  world.isBusy = true
  first.trigger({ kind: 'process_exit', pid: 1, cmd: 'python train.py', exitCode: 3, outputFile: '' })
  await first.stop()
  const scheduler = world.start()
  for (const name of ['a.c', 'b.h', 'a.c']) save(name)
  await pass(3 * MINUTE)
  expect(world.runs).toEqual([])
  world.isBusy = false
  await pass(4 * MINUTE)
  expect(ids.map(heard)).toEqual([['process_exit'], ['a.c'], ['a.c,b.h']])

  world.runMs = 5000
  save('c.c')
  await pass(1000)
  save('d.c')
  await pass(4 * MINUTE)
  expect(ids.map(heard).slice(1)).toEqual([
    ['a.c', 'c.c', 'd.c'],
    ['a.c,b.h', 'c.c,d.c'],
  ])
})

test('files that change all the time hold up neither the clock nor another task', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  world.runMs = MINUTE
  const ids = [
    planned({ triggerKind: 'file_change' }),
    planned({ triggerKind: 'file_change' }),
    planned({ cronExpr: '*/10 * * * *' }),
  ]
  const scheduler = world.start()
  for (let second = 0; second < 1800; second += 10) {
    scheduler.trigger({ kind: 'file_change', paths: ['/ws/log'] })
    await pass(10_000)
  }
  const runs = ids.map((id) => listRuns(id).length)
  expect(runs[2]).toBe(2)
  expect(Math.abs(runs[0]! - runs[1]!)).toBeLessThan(2)
})

test('a task is told once that it ends by a limit, also when its event never came', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  const ids = [
    planned({ triggerKind: 'file_change' }, { expireAtMs: Date.now() + HOUR }),
    planned({ triggerKind: 'file_change' }, { maxRuns: 3, runCount: 3 }),
    planned({ cronExpr: '0 * * * *' }, { maxRuns: 2 }),
  ]
  world.start()
  await pass(4 * HOUR)
  expect(ids.map((id) => getTask(id)?.enabled)).toEqual([0, 0, 0])
  const bodies = ids.map((id) => listInbox().flatMap(({ taskId, body }) => (taskId === id ? [body] : [])))
  expect(bodies).toEqual([
    [say('schedule.inbox.expired')],
    [say('schedule.inbox.max_runs', { n: 3 })],
    [expect.stringContaining(say('schedule.inbox.lastRun', { n: 2 })), expect.not.stringContaining('2')],
  ])
})

test('a one-off task that was due while the program was closed for long is reported as missed', async () => {
  const world = worldAt('2026-05-01T00:00Z')
  const id = planned({ runAtMs: Date.now() + HOUR })
  const scheduler = world.start()
  await pass(MINUTE)
  await scheduler.stop()
  jump(8 * 24 * HOUR)
  world.start()
  await pass(2 * MINUTE)
  expect(listInbox()).toMatchObject([{ title: say('schedule.inbox.missed', { name: 'Check' }) }])
  expect([world.runs, getTask(id)]).toMatchObject([[], { enabled: 0, pausedReason: 'missed' }])
})
