/** Which tasks an event starts. It waits with each task that it concerns until that one may run, also over a restart. */

import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { matchTrigger, type TriggerEvent } from '@larkspan/core/schedule/triggers.ts'
import { localDateKey } from '@larkspan/core/unattended/localDateKey.ts'
import { dailyQuotaHit } from '../dailyCaps.ts'
import { isAccountAway } from '../isAccountAway.ts'
import { claimTaskRun } from '../store/runs.ts'
import { listEventTasks, updateTask } from '../store/tasks.ts'
import { retireIfExhausted } from './claimDueRun.ts'
import type { ClaimedRun } from './RunRequest.ts'
import { skipRun } from './skipRun.ts'

const COOLDOWN_MS = 15_000
/** More than any run is told by name. */
const MAX_PATHS = 1000

/** Changes of files are joined until they are served. The end of a process takes the place of an older one. */
export function keepEvent(event: TriggerEvent): void {
  for (const task of listEventTasks()) {
    const matched = matchTrigger(task, event)
    if (matched) updateTask(task.id, { waitingEvent: joined(task.waitingEvent, matched) })
  }
}

/** For the task that has not run for the longest time, or one with many events would hold up the others. */
export function claimWaitingEvent(now: number): ClaimedRun | undefined {
  for (const task of waitingTasks()) {
    // Absolute, or a clock that is set back would prolong it.
    if (Math.abs(now - (task.lastRunAtMs ?? 0)) < COOLDOWN_MS || retireIfExhausted(task, now)) continue
    const reachedCap = dailyQuotaHit(task, localDateKey(now))
    if (reachedCap) {
      updateTask(task.id, { waitingEvent: null })
      skipRun(task, 'budget_exhausted', reachedCap)
      continue
    }
    const { id, runCount, waitingEvent } = task
    const claimed = claimTaskRun(id, null, { runCount: runCount + 1, waitingEvent: null }, waitingEvent)
    if (claimed.ok) return { task, runId: claimed.runId, event: eventIn(waitingEvent) }
  }
  return undefined
}

/** When each of those that wait may run. */
export const eventWakes = (): number[] =>
  waitingTasks().map(({ lastRunAtMs }) => (lastRunAtMs ?? 0) + COOLDOWN_MS)

const waitingTasks = () => listEventTasks().filter((task) => task.waitingEvent && !isAccountAway(task))

/** What a task waits with after a run for `event` was cut off: that event, and whatever has happened since. */
export function eventAgain(event: string | null, { waitingEvent }: ScheduledTask): string | null {
  const later = eventIn(waitingEvent)
  return later ? joined(event, later) : event
}

const eventIn = (json: string | null) => parseJson(json ?? '') as TriggerEvent | undefined

function joined(waiting: string | null, event: TriggerEvent): string {
  const earlier = eventIn(waiting)
  if (earlier?.kind !== 'file_change' || event.kind !== 'file_change') return JSON.stringify(event)
  const paths = new Set([...earlier.paths, ...event.paths])
  return JSON.stringify({ ...event, paths: [...paths].slice(0, MAX_PATHS) })
}
