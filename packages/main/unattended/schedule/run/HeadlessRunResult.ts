import { say } from '../../../base/say.ts'
import type { DailyCap } from '../dailyCaps.ts'

export interface HeadlessRunResult {
  /** A run that a budget has cut short is "cancelled", with `budgetHit`. */
  state: 'completed' | 'failed' | 'cancelled' | 'suspended'
  summary: string
  error: string | null
  budgetHit: string | null
  creditsUsed: number
  tokensIn: number
  tokensOut: number
  /** Null when no conversation took place. */
  sessionId: string | null
  /** The task has asked not to run again. */
  done: boolean
  /** What it changed in its copy, with a note on what that was a copy of. */
  patch?: { text: string; isolationNote: string }
  budgetWarnings: DailyCap[]
}

/** Of a run that never got to its model. */
export const failedRun = (error: string): HeadlessRunResult => ({
  ...stoppedRun(),
  state: 'failed',
  summary: error,
  error,
})

export const stoppedRun = (): HeadlessRunResult => ({
  state: 'cancelled',
  summary: say('schedule.summary.nothing'),
  error: null,
  budgetHit: null,
  creditsUsed: 0,
  tokensIn: 0,
  tokensOut: 0,
  sessionId: null,
  done: false,
  budgetWarnings: [],
})
