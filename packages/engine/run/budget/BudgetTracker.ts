/** Counts what one run spends, and says which of its limits it has reached. What follows is the caller's to decide. */
import type { TokenUsage } from '@larkspan/core/types/chat.ts'

/** An absent limit is not enforced; a limit of 0 is reached at once. */
export interface LoopBudget {
  maxIterations?: number
  /** Without progress, of what is new to the model. */
  maxTokens?: number
  maxCostUsd?: number
  maxWallTimeMs?: number
  /** How many executions of one action are a loop. */
  maxSterileRepeats?: number
}

export interface BudgetUsageDelta {
  inputTokens?: number
  outputTokens?: number
  cacheReadTokens?: number
  cacheWriteTokens?: number
  costUsd?: number
}

export interface BudgetSnapshot {
  iterations: number
  /** Since the last progress. */
  totalTokens: number
  /** Rounded to cents. */
  totalCostUsd: number
  wallTimeMs: number
  /** Executions by action key, the first recorded first. */
  sterileHits: ReadonlyMap<string, number>
}

export type BudgetBreach = { reason: string; snapshot: BudgetSnapshot } & (
  | { kind: 'iterations' | 'tokens' | 'cost' | 'wallTime' }
  | { kind: 'sterile'; key: string; count: number; limit: number }
)

export const DEFAULT_STERILE_THRESHOLD = 4

export class BudgetTracker {
  readonly budget: LoopBudget
  readonly #now: () => number
  readonly #actions = new Map<string, number>()
  #startedAt?: number
  #waitedMs = 0
  #iterations = 0
  #tokens = 0
  #costUsd = 0

  constructor(budget: LoopBudget = {}, now = Date.now) {
    this.budget = { ...budget, maxSterileRepeats: budget.maxSterileRepeats ?? DEFAULT_STERILE_THRESHOLD }
    this.#now = now
  }

  start(): void {
    this.#startedAt ??= this.#now()
  }

  /** For a wait for the user, who may answer tomorrow: its time is not the run's. Such waits must not overlap. */
  async leaveOut<T>(wait: () => Promise<T>): Promise<T> {
    const since = this.#now()
    try {
      return await wait()
    } finally {
      this.#waitedMs += this.#now() - since
    }
  }

  recordIteration(): void {
    this.#iterations++
  }

  /** A negative figure counts as 0. */
  recordUsage({ costUsd, ...tokens }: BudgetUsageDelta): BudgetSnapshot {
    for (const count of Object.values(tokens)) this.#tokens += amount(count)
    this.#costUsd += amount(costUsd)
    return this.snapshot()
  }

  /** What has brought the job forward was well spent. */
  recordProgress(): void {
    this.#tokens = 0
  }

  recordAction(key: string): { hit: number } {
    const hit = (this.#actions.get(key) ?? 0) + 1
    this.#actions.set(key, hit)
    return { hit }
  }

  clearAction(key: string): void {
    this.#actions.delete(key)
  }

  snapshot(): BudgetSnapshot {
    return {
      iterations: this.#iterations,
      totalTokens: this.#tokens,
      totalCostUsd: Math.round(this.#costUsd * 100) / 100,
      wallTimeMs: this.#startedAt === undefined ? 0 : this.#now() - this.#startedAt - this.#waitedMs,
      sterileHits: new Map(this.#actions),
    }
  }

  /** The first limit that is reached, in the order of `LoopBudget`. */
  check(): BudgetBreach | undefined {
    const snapshot = this.snapshot()
    const { iterations, totalTokens, totalCostUsd, wallTimeMs, sterileHits } = snapshot
    const { maxIterations, maxTokens, maxCostUsd, maxWallTimeMs, maxSterileRepeats = Infinity } = this.budget
    if (reaches(iterations, maxIterations))
      return { kind: 'iterations', reason: `迭代 ${iterations} 次 ≥ ${maxIterations}`, snapshot }
    if (reaches(totalTokens, maxTokens))
      return { kind: 'tokens', reason: `token 用量 ${totalTokens} ≥ ${maxTokens}`, snapshot }
    if (reaches(totalCostUsd, maxCostUsd))
      return { kind: 'cost', reason: `成本 $${totalCostUsd} ≥ $${maxCostUsd}`, snapshot }
    if (reaches(wallTimeMs, maxWallTimeMs))
      return {
        kind: 'wallTime',
        reason: `运行时长 ${seconds(wallTimeMs)}s ≥ ${seconds(maxWallTimeMs)}s`,
        snapshot,
      }
    for (const [key, count] of sterileHits) {
      if (!reaches(count, maxSterileRepeats)) continue
      return {
        kind: 'sterile',
        key,
        count,
        limit: maxSterileRepeats,
        reason: `工具 "${key}" 重复调用 ${count} 次（≥ ${maxSterileRepeats}）`,
        snapshot,
      }
    }
    return undefined
  }

  isExceeded(): boolean {
    return this.check() !== undefined
  }
}

/** The service's own total where it gave one, else the sum of input and output. */
export function usageTotalTokens({
  totalTokens,
  promptTokens,
  completionTokens,
}: Partial<TokenUsage>): number {
  return totalTokens === undefined ? amount(promptTokens) + amount(completionTokens) : amount(totalTokens)
}

const amount = (figure?: number) => Math.max(0, figure || 0)

const reaches = (spent: number, limit = Infinity) => spent >= limit

export const seconds = (ms = 0): number => Math.round(ms / 1000)
