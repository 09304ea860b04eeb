/** The end of a run whose turns are used up: one more call, without tools, for a summary. */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import type { AIToolChatResponse } from '@larkspan/core/types/chat.ts'
import { progressOf } from '../plans/buildPlan.ts'
import { hasUnverifiedChanges } from './calls/progress.ts'
import { compressWithReinject, shrinkAfterRefusal } from './compaction.ts'
import { endWithAnswer, endWithText } from './endings.ts'
import { extendClosingUserMessage, injectUserMsg } from './injectUserMsg.ts'
import { callModel, isContextLengthError, isWorthWaitingOut, retryWithBackoff } from './modelCall.ts'
import { wrapUpNotes } from './notes.ts'
import { openSteps, refreshActivePlan, sessionPlan } from './plan.ts'
import type { Run } from './Run.ts'
import { throwIfStopped } from './stop.ts'

export async function wrapUp(run: Run): Promise<RunResult> {
  await compressWithReinject(run)
  refreshActivePlan(run)
  const request = wrapUpNotes.request(hintsFor(run))
  if (!extendClosingUserMessage(run, request)) injectUserMsg(run, 'wrapup-ask', request)

  try {
    const { content, usage } = await askForSummaryTwice(run)
    const summary = content?.trim() || agentText('wrapUp.empty')
    console.log(`[Agent] 收尾总结 ${summary.length} chars`)
    return endWithAnswer(run, 'summarized', summary, usage)
  } catch (error) {
    throwIfStopped(run)
    console.warn(`[Agent] 收尾总结失败（不再重试）：${reasonOf(error)}`)
    return endWithText(run, 'failed', wrapupFailureMessage(run, error))
  }
}

function hintsFor(run: Run): string {
  const steps = openSteps(run)
  const stepsHint = steps.length > 0 ? wrapUpNotes.openSteps(steps) : ''
  return stepsHint + (hasUnverifiedChanges(run) ? wrapUpNotes.unverified : '')
}

/** A lost summary would leave the user without any answer after a long run. */
async function askForSummaryTwice(run: Run): Promise<AIToolChatResponse> {
  try {
    return await askForSummary(run)
  } catch (error) {
    throwIfStopped(run)
    if (isWorthWaitingOut(error))
      await retryWithBackoff(run, Math.max(1, run.streamRetries), `收尾总结失败（${reasonOf(error)}）`, error)
    else if (!isContextLengthError(error) || !(await shrinkAfterRefusal(run))) throw error
    return askForSummary(run)
  }
}

async function askForSummary(run: Run): Promise<AIToolChatResponse> {
  const reply = await callModel(run, [])
  throwIfStopped(run)
  if (reply.streamInterrupted) throw new Error(agentText('run.interrupted'))
  return reply
}

function wrapupFailureMessage(run: Run, error: unknown): string {
  const { done, total } = progressOf(sessionPlan(run)?.steps ?? [])
  const progress = total > 0 ? agentText('wrapUp.progress', { done, total }) : ''
  return `${agentText('wrapUp.failed', { reason: reasonOf(error) })}\n\n${agentText('wrapUp.nothingLost', { progress })}`
}

function reasonOf(error: unknown): string {
  return (errorText(error) || String(error)).trim() || agentText('wrapUp.unknownReason')
}
