/**
 * The ways out of a run, each with its last event. The host has streamed an answer already, so that event is empty;
 * a text of the engine's own travels in it. Mix the two up and the answer is shown twice, or the reason not at all.
 */

import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { RunOutcome, RunResult } from '@larkspan/core/types/agentRun.ts'
import type { TokenUsage } from '@larkspan/core/types/chat.ts'
import type { Run } from './Run.ts'
import { historyMsg, ignoringFailure, indexMsg, send } from './report.ts'
import { RunStopped } from './stop.ts'

export function endWithAnswer(run: Run, outcome: RunOutcome, answer: string, usage?: TokenUsage): RunResult {
  // The page merges a summary with what was streamed of it.
  if (outcome === 'summarized') send(run, { content: answer, done: true })
  else send(run, { content: '', done: true, ...(usage && { usage }) })
  historyMsg(run, { role: 'assistant', content: answer })
  indexMsg(run, 'assistant', answer)
  return { outcome, content: answer || agentText('run.emptyAnswer'), ...(usage && { usage }) }
}

export function endWithText(
  run: Run,
  outcome: RunOutcome,
  content: string,
  closingText = content,
): RunResult {
  ignoringFailure(() => send(run, { content: closingText, done: true }))
  return { outcome, content }
}

export function endAsStopped(run: Run, closingText?: string): RunResult {
  return endWithText(run, 'stopped', agentText('model.stopped'), closingText)
}

/** A Stop that is noticed between two turns. */
export function endAsCancelled(run: Run): RunResult {
  return endWithText(run, 'stopped', agentText('run.cancelled'), agentText('model.stopped'))
}

/** Whatever fails after a Stop has failed because of it. */
export function endInFailure(run: Run, error: unknown): RunResult {
  if (error instanceof RunStopped) return endAsStopped(run, error.message)
  if (run.isCancelled()) return endAsStopped(run)
  const { status = fieldsOf(fieldsOf(error).cause).status } = fieldsOf(error)
  const result = endWithText(run, 'failed', errorText(error) || agentText('run.failed'))
  return typeof status === 'number' ? { ...result, status } : result
}
