/** Counts what one run spends, stops it at the first limit, and tells the scheduler that it is alive. */

import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import { isOneShotTimeTask } from '@larkspan/core/schedule/taskRules.ts'
import { localDateKey } from '@larkspan/core/unattended/localDateKey.ts'
import type { TurnModel } from '../../../agent/models/TurnModel.ts'
import { say } from '../../../base/say.ts'
import { capsCrossedBy, dailyQuotaHit } from '../dailyCaps.ts'
import { log } from '../log.ts'
import { addDailyCredits, roundCredits } from '../store/counters.ts'
import { touchRunProgress } from '../store/runs.ts'

const HEARTBEAT_MS = 5000
const MAX_TIMER_MS = 2 ** 31 - 1

export class RunMeter {
  readonly startedAt = Date.now()
  steps = 0
  /** The limit that has stopped the run, in words. */
  hit: string | undefined
  readonly #task: ScheduledTask
  readonly #runId: string
  /** A run that goes past midnight keeps charging the day on which it began. */
  readonly #day = localDateKey(this.startedAt)
  readonly #spent = { creditsUsed: 0, tokensIn: 0, tokensOut: 0 }
  readonly #stop = new AbortController()
  readonly #deadline: NodeJS.Timeout
  #lastBeatAt = 0

  constructor(task: ScheduledTask, runId: string) {
    this.#task = task
    this.#runId = runId
    // An answer that streams without end never comes to the next check.
    this.#deadline = setTimeout(
      () => this.#stopAt(this.#timeIsUp()),
      Math.min(task.maxWallMsPerRun, MAX_TIMER_MS),
    )
  }

  get signal(): AbortSignal {
    return this.#stop.signal
  }

  /** Ends the watch on the time. */
  finish() {
    clearTimeout(this.#deadline)
    return { ...this.#spent, budgetWarnings: capsCrossedBy(this.#spent.creditsUsed, this.#task, this.#day) }
  }

  /** The same model, which is no longer called once a limit is reached. */
  meter(model: TurnModel): TurnModel {
    const call: TurnModel['call'] = async (request) => {
      if (!this.#admits(this.steps)) return { content: null }
      const reply = await model.call(request)
      this.#spent.tokensIn += reply.usage?.promptTokens ?? 0
      this.#spent.tokensOut += reply.usage?.completionTokens ?? 0
      return reply
    }
    return { ...model, call }
  }

  /** Counts a tool call, or stops the run. */
  admitsToolCall(): boolean {
    if (!this.#admits(this.steps + 1)) return false
    this.steps++
    return true
  }

  spend(credits = 0): void {
    if (Date.now() - this.#lastBeatAt >= HEARTBEAT_MS) this.beat()
    if (!(credits > 0)) return
    this.#spent.creditsUsed = roundCredits(this.#spent.creditsUsed + credits)
    if (!isOneShotTimeTask(this.#task)) addDailyCredits(this.#day, this.#task.id, credits)
  }

  beat(): void {
    this.#lastBeatAt = Date.now()
    touchRunProgress(this.#runId)
  }

  #admits(steps: number): boolean {
    this.beat()
    this.#stopAt(this.#reachedLimit(steps))
    return !this.hit
  }

  #reachedLimit(steps: number): string | undefined {
    const { maxWallMsPerRun, maxToolCallsPerRun, maxCreditsPerRun } = this.#task
    const credits = this.#spent.creditsUsed
    if (Date.now() - this.startedAt > maxWallMsPerRun) return this.#timeIsUp()
    if (steps > maxToolCallsPerRun) return say('schedule.budget.steps', { steps, limit: maxToolCallsPerRun })
    if (credits >= maxCreditsPerRun)
      return say('schedule.budget.credits', { credits, limit: maxCreditsPerRun })
    return dailyQuotaHit(this.#task, this.#day)
  }

  #timeIsUp(): string {
    const [elapsedMs, limitMs] = [Date.now() - this.startedAt, this.#task.maxWallMsPerRun]
    return say('schedule.budget.wall', {
      elapsed: Math.round(elapsedMs / 1000),
      limit: Math.round(limitMs / 1000),
    })
  }

  #stopAt(limit: string | undefined): void {
    if (!limit || this.hit) return
    this.hit = limit
    log(`预算硬停：${limit}`)
    this.#stop.abort()
  }
}
