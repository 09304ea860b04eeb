/** The limits of runs on the account. Runs on the user's own key cost no credits. */
import { say } from '../../base/say.ts'
import { addCredits } from './AgentRunStore.ts'
import type { AgentRuntime } from './AgentRuntime.ts'
import { runStore } from './backgroundRuns.ts'

const RUN_CREDIT_CAP = 60
const DAILY_CREDIT_CAP = 400

export function requireCreditsToday(): void {
  const today = runStore().todayCredits()
  if (today >= DAILY_CREDIT_CAP)
    throw new Error(say('background.dayUsedUp', { today, cap: DAILY_CREDIT_CAP }))
}

/** Ends the run as failed when it has reached a cap. */
export function chargeCredits(runtime: AgentRuntime, credits: number): void {
  if (!(credits > 0 && Number.isFinite(credits))) return
  const used = addCredits(runtime.record.creditsUsed, credits)
  runtime.record.creditsUsed = used
  const today = runStore().addDailyCredits(credits)
  if (used >= RUN_CREDIT_CAP)
    runtime.end('failed', { error: say('background.runCap', { used, cap: RUN_CREDIT_CAP }) })
  else if (today >= DAILY_CREDIT_CAP)
    runtime.end('failed', { error: say('background.dayCap', { today, cap: DAILY_CREDIT_CAP }) })
}
