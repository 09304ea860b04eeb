/** Who pays for a run on the account, and up to where. Runs on the user's own key cost no credits. */
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import { getAccountToken } from '../../account/accountSession.ts'
import { say } from '../../base/say.ts'
import { addCredits } from './AgentRunStore.ts'
import type { AgentRuntime } from './AgentRuntime.ts'
import { runStore } from './backgroundRuns.ts'

const RUN_CREDIT_CAP = 60
const DAILY_CREDIT_CAP = 400

/** A run goes on with no account but its own. */
export function requireAccount(run: AgentRunRecord): void {
  const reason = whyAccountAway(run)
  if (reason) throw new Error(reason)
}

/** For a sign-out: the run's next call would be refused. */
export function endWithoutAccount(runtime: AgentRuntime): void {
  const error = whyAccountAway(runtime.record)
  if (error) runtime.end('interrupted', { error })
}

function whyAccountAway({ local, account }: AgentRunRecord): string | undefined {
  if (local || getAccountToken(account)) return undefined
  return account ? say('background.accountAway', { account }) : say('background.needsModel')
}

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
