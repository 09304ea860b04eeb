/** One run: from a user's message, turn by turn, to the final answer. A turn is one model call and its tool calls. */
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import type { AIToolChatResponse } from '@larkspan/core/types/chat.ts'
import { planStore } from '../plans/planStore.ts'
import type { AgentRunnerOptions } from './AgentRunnerOptions.ts'
import { evaluateStop } from './budget/evaluateStop.ts'
import { answerBreach, extendTurnLimit, hintAtBudget } from './budget/limits.ts'
import { dispatchToolCalls, type ToolResult } from './calls/dispatchToolCalls.ts'
import { recordProgress, warnIfStuck } from './calls/progress.ts'
import { askAgainForIncompleteCalls, returnResults } from './calls/returnResults.ts'
import { compressWithReinject, pruneUnderPressure } from './compaction.ts'
import { endAsCancelled, endInFailure } from './endings.ts'
import { judgeAnswer } from './judgeAnswer.ts'
import {
  callModel,
  endAsRefused,
  endIfCallsAreCutOff,
  isCutOff,
  isFiltered,
  joinAnswerParts,
  recordReply,
  recoverFromCutOff,
  recoverFromFailedCall,
} from './modelCall.ts'
import { findPlan, refreshActivePlan, seekPlanApproval } from './plan.ts'
import { createRun, type Run } from './Run.ts'
import { interruptOpenSteps, send, sendContinue } from './report.ts'
import { throwIfStopped } from './stop.ts'
import { guardTaskList } from './taskListGuards.ts'
import { wrapUp } from './wrapUp.ts'

/** Never rejects: a failure, a limit and a Stop each end the run with their `outcome` and a text for the user. */
export async function runAgent(options: AgentRunnerOptions): Promise<RunResult> {
  const run = createRun(options)
  if (options.sessionId && !options.messages.at(-1)?.goesOn) planStore.leaveOpen(options.sessionId)
  try {
    for (; run.turn < run.turnLimit; run.turn++) {
      const result = await takeTurn(run)
      if (result) return result
    }
    return await wrapUp(run)
  } catch (error) {
    return endInFailure(run, error)
  } finally {
    interruptOpenSteps(run)
  }
}

/** Gives the run's result, or nothing when another turn follows. */
async function takeTurn(run: Run): Promise<RunResult | undefined> {
  if (run.isCancelled()) return endAsCancelled(run)
  // The model is never told to hurry in the turn in which it gains more of them.
  if (!extendTurnLimit(run)) hintAtBudget(run)
  const stop = evaluateStop({ budget: run.tracker })
  if (stop.kind === 'budget') return answerBreach(run, stop.breach)
  run.tracker.recordIteration()

  await compressWithReinject(run)
  refreshActivePlan(run)

  let reply: AIToolChatResponse
  try {
    reply = await callModel(run, run.activeToolDefs)
  } catch (error) {
    return recoverFromFailedCall(run, error)
  }
  recordReply(run, reply)
  throwIfStopped(run)

  if (isCutOff(reply)) return recoverFromCutOff(run, reply)
  reply = joinAnswerParts(run, reply)
  if (isFiltered(reply)) return endAsRefused(run, reply, reply.finishReason ?? '')
  const plan = findPlan(run, reply)
  if (plan) return seekPlanApproval(run, plan)
  if (!reply.toolCalls?.length) return judgeAnswer(run, reply)
  return useTools(run, reply)
}

async function useTools(run: Run, reply: AIToolChatResponse): Promise<RunResult | undefined> {
  // What was done before a Stop stays done, so the next run must know of it.
  const keep = (results: ToolResult[]) => returnResults(run, reply, results)
  const results = await dispatchToolCalls(run, reply.toolCalls ?? [], keep)
  keep(results)
  const ending = endIfCallsAreCutOff(run, reply, results.length > 0)
  if (ending) return ending
  askAgainForIncompleteCalls(run, reply, results)
  pruneUnderPressure(run)
  const isStuck = warnIfStuck(run, results)
  if (!isStuck) run.streamRetries = 0
  if (isStuck || results.length === 0) {
    sendContinue(run)
    return undefined
  }

  recordProgress(run, results)
  await guardTaskList(run, results)
  send(run, { content: '', done: true, toolCall: true, ...(reply.usage && { usage: reply.usage }) })
  return undefined
}
