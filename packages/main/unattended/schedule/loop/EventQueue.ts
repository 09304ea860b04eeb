/**
 * Which task an event starts. A change of files that cannot be served at once is dropped, for another will come. The
 * end of a process comes only once, so it waits for each task that it concerns.
 */

import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { matchTrigger, type TriggerEvent } from '@larkspan/core/schedule/triggers.ts'
import { localDateKey } from '@larkspan/core/unattended/localDateKey.ts'
import { dailyQuotaHit } from '../dailyCaps.ts'
import { claimTaskRun } from '../store/runs.ts'
import { getTask, listEventTasks } from '../store/tasks.ts'
import { retireIfExhausted } from './claimDueRun.ts'
import type { ClaimedRun } from './RunRequest.ts'
import { skipRun } from './skipRun.ts'

const TRIGGER_COOLDOWN_MS = 15_000

export class EventQueue {
  readonly #firedAt = new Map<string, number>()
  readonly #waiting = new Map<string, TriggerEvent>()

  get hasWaiting(): boolean {
    return this.#waiting.size > 0
  }

  /** Keeps it for every task that it matches, in place of an older one. */
  keep(event: TriggerEvent): void {
    for (const task of listEventTasks()) if (matchTrigger(task, event)) this.#waiting.set(task.id, event)
  }

  claimWaiting(now: number): ClaimedRun | undefined {
    for (const [taskId, event] of this.#waiting) {
      if (this.#isInCooldown(taskId, now)) continue
      this.#waiting.delete(taskId)
      const task = getTask(taskId)
      const run = task?.enabled ? this.#claim(task, event, now) : undefined
      if (run) return run
    }
    return undefined
  }

  /** For the first task that it matches and that may run. */
  claimFor(event: TriggerEvent, now: number): ClaimedRun | undefined {
    for (const task of listEventTasks()) {
      const matched = matchTrigger(task, event)
      const run = matched && !this.#isInCooldown(task.id, now) && this.#claim(task, matched, now)
      if (run) return run
    }
    return undefined
  }

  #isInCooldown(taskId: string, now: number): boolean {
    // Absolute, or a clock that is set back would prolong it.
    return Math.abs(now - (this.#firedAt.get(taskId) ?? 0)) < TRIGGER_COOLDOWN_MS
  }

  #claim(task: ScheduledTask, event: TriggerEvent, now: number): ClaimedRun | undefined {
    if (retireIfExhausted(task, now)) return undefined
    const reachedCap = dailyQuotaHit(task, localDateKey(now))
    if (reachedCap) {
      skipRun(task, 'budget_exhausted', reachedCap)
      return undefined
    }
    const claimed = claimTaskRun(task.id, null, { runCount: task.runCount + 1 })
    if (!claimed.ok) return undefined
    this.#firedAt.set(task.id, now)
    return { task, runId: claimed.runId, event }
  }
}
