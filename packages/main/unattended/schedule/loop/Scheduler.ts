/**
 * Decides when a task runs, one at a time. It looks at the clock once a minute, and in between only for a slot that
 * falls there. Timers stand still while the machine sleeps; that minute is also how waking is noticed.
 */
import { errorText, type Result } from '@larkspan/core/result.ts'
import type { TriggerEvent } from '@larkspan/core/schedule/triggers.ts'
import { say } from '../../../base/say.ts'
import { getExtra } from '../../../base/settings/store.ts'
import { announceScheduleChange, onScheduleChange } from '../changes.ts'
import { isAccountAway, whyAccountAway } from '../isAccountAway.ts'
import { log } from '../log.ts'
import { getMetaNumber, setMeta } from '../store/counters.ts'
import { claimTaskRun, getRun } from '../store/runs.ts'
import { getTask, listDueTasks, listExhaustedTasks } from '../store/tasks.ts'
import { claimDueRun, retireIfExhausted } from './claimDueRun.ts'
import type { ClaimedRun, RunRequest, StopReason } from './RunRequest.ts'
import { recoverInterrupted } from './recoverInterrupted.ts'
import { planAnew, realNextRunAtMs } from './slots.ts'
import { claimWaitingEvent, eventWakes, keepEvent } from './waitingEvents.ts'

const TICK_MS = 60_000
/** So long without a tick means that the machine slept or the program was closed. */
const SUSPEND_GAP_MS = 5 * 60_000
const CLOCK_BACK_JUMP_MS = 60_000
const STALL_AFTER_MS = 10 * 60_000
/** A machine that has just woken has no network yet, and three such mornings would pause a daily task. */
const AFTER_SLEEP_MS = 20_000

export interface SchedulerDeps {
  /**
   * While it holds, nothing starts by itself: the user is chatting, or the machine is on battery. Nothing before the
   * system has told its power.
   */
  mustWait(): boolean | undefined
  /** Carries a run out and stores how it ended. It ends soon after its signal is aborted. */
  runTask(request: RunRequest): Promise<void>
}

export class Scheduler {
  lastWakeAtMs = 0
  readonly #deps: SchedulerDeps
  readonly #everyMinute = setInterval(() => this.tick(), TICK_MS)
  readonly #stopListening = onScheduleChange(() => this.#arm())
  #wake: NodeJS.Timeout | undefined
  #current: { taskId: string; runId: string; stop: AbortController; ended: Promise<void> } | undefined
  /** The latest run was for an event. */
  #wasEvent = false
  /** Set from the tick that finds that the machine has slept, until the one that may act on it. */
  #awakeAtMs: number | undefined

  constructor(deps: SchedulerDeps) {
    this.#deps = deps
    this.#guarded(() => this.#launch(recoverInterrupted()))
    this.#arm()
  }

  /** Resolves when the run in flight has ended. */
  async stop(): Promise<void> {
    this.#stopListening()
    clearInterval(this.#everyMinute)
    clearTimeout(this.#wake)
    this.stopRun('app_quit')
    await this.#current?.ended
  }

  get running(): { taskId: string; runId: string } | null {
    return this.#current ? { taskId: this.#current.taskId, runId: this.#current.runId } : null
  }

  /** Ends a run whose account has left, before its next call would be refused. */
  followAccount(): void {
    const task = this.#current && getTask(this.#current.taskId)
    if (task && isAccountAway(task)) this.stopRun('signed_out')
  }

  /** False when nothing runs. */
  stopRun(reason: StopReason): boolean {
    this.#current?.stop.abort(reason)
    return this.#current !== undefined
  }

  /** Nothing holds it back but another run. It is not counted, and the next slot stays where it is. */
  runNow(taskId: string): Result<{ runId: string }> {
    if (this.#current) return { ok: false, error: say('schedule.runNow.busy') }
    const task = getTask(taskId)
    if (!task) return { ok: false, error: say('schedule.noTask') }
    if (isAccountAway(task)) return { ok: false, error: whyAccountAway(task) }
    const claimed = claimTaskRun(taskId, null)
    if (!claimed.ok) return { ok: false, error: say('schedule.runNow.unfinished') }
    this.#launch({ task, runId: claimed.runId })
    return claimed
  }

  trigger(event: TriggerEvent): void {
    if (!getExtra('scheduleEnabled')) return
    this.#guarded(() => keepEvent(event))
    this.#arm()
  }

  tick(): void {
    const now = Date.now()
    this.#guarded(() => this.#look(now))
    this.#arm(now)
  }

  #look(now: number): void {
    // Until then no run could start, and the gap since the last tick would be forgotten.
    if (this.#deps.mustWait() === undefined) return
    const isFirstTick = this.lastWakeAtMs === 0
    this.lastWakeAtMs = now
    const last = getMetaNumber('last_tick_ms') ?? now
    setMeta('last_tick_ms', now)
    if (now < last - CLOCK_BACK_JUMP_MS) {
      setMeta('last_clock_jump_back_ms', now)
      this.#awakeAtMs = undefined
      planAnew(now)
      log(`检测到时钟回拨（last_tick=${last} now=${now}）→ 本轮不触发任何任务`)
      return
    }

    if (now > last + SUSPEND_GAP_MS) this.#awakeAtMs = isFirstTick ? now : now + AFTER_SLEEP_MS
    if (now < (this.#awakeAtMs ?? 0)) return
    const isAfterGap = this.#awakeAtMs !== undefined
    this.#awakeAtMs = undefined

    if (!isAfterGap) this.#stopIfStalled(now)
    // A task whose event never came is looked at nowhere else.
    for (const task of listExhaustedTasks(now))
      if (task.id !== this.#current?.taskId) retireIfExhausted(task, now)
    if (!this.#mayStart()) return
    // By turns, or files that change all the time would keep the clock's tasks waiting.
    const [first, second] = this.#wasEvent
      ? [claimDueRun, claimWaitingEvent]
      : [claimWaitingEvent, claimDueRun]
    this.#launch(first(now) ?? second(now))
  }

  /** What the tick at `triedAtMs` found due and could not start waits for the next minute, or the process would spin. */
  #arm(triedAtMs = 0): void {
    clearTimeout(this.#wake)
    if (this.#current) return
    const now = Date.now()
    const wakes = [...listDueTasks(now + TICK_MS).map((task) => realNextRunAtMs(task)!), ...eventWakes()]
    const next = this.#awakeAtMs ?? Math.min(...wakes.filter((wake) => wake > triedAtMs))
    if (next <= now + TICK_MS) this.#wake = setTimeout(() => this.tick(), Math.max(0, next - now))
  }

  #mayStart(): boolean {
    return !this.#current && getExtra('scheduleEnabled') && this.#deps.mustWait() === false
  }

  #stopIfStalled(now: number): void {
    const run = this.#current && getRun(this.#current.runId)
    const idleMs = now - (run?.lastProgressMs ?? now)
    if (idleMs <= STALL_AFTER_MS) return
    log(`运行 ${run?.id} 已 ${Math.round(idleMs / 60_000)} 分钟无任何进展 → 判定卡死，中止`)
    this.stopRun('stalled')
  }

  #launch(run: ClaimedRun | undefined): void {
    if (!run) return
    const { task, runId } = run
    this.#wasEvent = run.event !== undefined
    log(`开始运行「${task.name}」run=${runId}`)
    const stop = new AbortController()
    const ended = Promise.resolve()
      .then(() => this.#deps.runTask({ ...run, signal: stop.signal }))
      .catch((error) => log(`运行「${task.name}」抛出异常：${errorText(error)}`))
      .finally(() => {
        this.#current = undefined
        announceScheduleChange()
      })
    this.#current = { taskId: task.id, runId, stop, ended }
    announceScheduleChange()
  }

  #guarded(work: () => void): void {
    try {
      work()
    } catch (error) {
      log(`tick 异常（已忽略，下一次唤醒照常）：${errorText(error)}`)
    }
  }
}
