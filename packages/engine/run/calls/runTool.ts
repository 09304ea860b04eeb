/** Executing one call, and helping the model when it fails: a second try where that is safe, or else advice. */

import { toolError } from '@larkspan/core/agent/toolError.ts'
import { isVerificationTool } from '@larkspan/core/agent/toolResultFailure.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { type Fields, firstText } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ToolCallResult, ToolDef, ToolRender } from '@larkspan/core/types/chat.ts'
import { type NormalizedToolResult, normalizeToolResult } from '../../results/normalizeToolResult.ts'
import { classifyToolFailure, mayPass } from '../../results/toolFailure.ts'
import { actionKey } from '../budget/actionKey.ts'
import { resultNotes } from '../notes.ts'
import type { Run } from '../Run.ts'
import { scopeUnder } from '../report.ts'
import { sleep, unlessStopped } from '../stop.ts'
import { buildCtx, type PreparedCall } from './prepareCall.ts'
import { isInSight, isUnchangedFile } from './wholeReads.ts'

const SUBAGENT_CARD_CHARS = 900
const FAILURES_BEFORE_ESCALATION = 3
const RETRY_DELAY_MS = 1200
const LEDGER_CHARS = 120
/** Enough for the counts of a test run, or for the first error of a build. */
const VERDICT_CHARS = 300
/** How long a run took and when it began says nothing of what has failed: `12ms`, `0.5 s`, `14:03:59` */
const TIMES = /(?<!\d)\d+(?:\.\d+)?\s?(?:m?s|seconds?)\b|\b\d\d:\d\d:\d\d\b/g

export async function runToolWithRecovery(run: Run, call: PreparedCall): Promise<NormalizedToolResult> {
  const result = await runTool(run, call)
  const final = result.failed ? await recover(run, call, result) : result
  if (!final.failed) run.failedTools.delete(call.name)
  return final
}

async function recover(
  run: Run,
  call: PreparedCall,
  failure: NormalizedToolResult,
): Promise<NormalizedToolResult> {
  const { name, args } = call
  const key = actionKey(name, args)
  const earlier = run.failureLedger.get(key)
  const verdict = failure.text.trim().replace(TIMES, '…').slice(0, VERDICT_CHARS)
  run.failureLedger.set(key, verdict)
  // A test or a build that now fails otherwise has come further, and is to be run again.
  const isFurther = isVerificationTool(name) && earlier !== undefined && earlier !== verdict
  const count = isFurther ? 1 : (run.failedTools.get(name) ?? 0) + 1
  run.failedTools.set(name, count)
  const failureClass = classifyToolFailure(failure.text, name)
  const advice = agentText(`advice.${failureClass}`)
  const withNote = (note: string) => ({ ...failure, text: `${failure.text}\n\n${note}` })

  if (count >= FAILURES_BEFORE_ESCALATION) {
    console.warn(`[Agent] ${name} has failed ${count} times in a row`)
    const prior = earlier ? agentText('advice.triedBefore', { failure: summarizeFailure(earlier) }) : ''
    return withNote(agentText('advice.keepsFailing', { tool: name, count, advice }) + prior)
  }
  if (count > 1 || failure.isLasting || !mayPass(failure.text)) return failure
  if (!isSafeToRepeat(call)) {
    // The output of a compiler names functions that are "overloaded", and libraries such as Network.
    return failureClass === 'compile' ? failure : withNote(agentText('advice.mayPass', { advice }))
  }

  console.warn(`[Agent] ${name} failed for a reason that may pass; it runs once more`)
  await sleep(run, RETRY_DELAY_MS)
  const second = await runTool(run, call)
  return second.failed ? withNote(agentText('advice.failedAgain', { advice })) : second
}

/** Any other call may have done its work before it timed out. A host without dialogs calls every tool a query. */
function isSafeToRepeat({ name, category }: PreparedCall): boolean {
  return category === 'query' && !isVerificationTool(name) && !name.startsWith('mcp__')
}

async function runTool(run: Run, call: PreparedCall): Promise<NormalizedToolResult> {
  const context = buildCtx(run, call.name, call.args)
  const raw = await unlessStopped(run, () =>
    run.pipeline.execute(context, (args) => callHost(run, call, args)),
  )
  const result = normalizeToolResult(raw, call.name)
  offerTools(run, result.addTools)
  return result
}

async function callHost(run: Run, { id, name, call }: PreparedCall, args: Fields): Promise<ToolCallResult> {
  const { options } = run
  const event = { ...options.event, turn: run.turn }
  try {
    if (name !== 'task' || !options.runSubAgent) {
      const answer = await options.executeTool(name, args, event)
      const refersToText = typeof answer !== 'string' && isUnchangedFile(answer.render)
      if (!refersToText || isInSight(run, call)) return answer
      return await options.executeTool(name, { ...args, force: true }, event)
    }
    const task = firstText(args.description).trim() || resultNotes.noTask
    const report = await options.runSubAgent(task, scopeUnder(id))
    return { ...report, render: subAgentRender(report.text) }
  } catch (error) {
    console.warn(`[Agent] ${name} threw: ${errorText(error)}`)
    return toolError(agentText('call.threw', { message: errorText(error) }))
  }
}

/** At the end of the list, so that the cached beginning of the request stays as it is. */
export function offerTools(run: Run, tools: ToolDef[] = []): void {
  for (const tool of tools) {
    if (typeof tool?.name !== 'string' || run.activeToolDefs.some(({ name }) => name === tool.name)) continue
    run.activeToolDefs = [...run.activeToolDefs, tool]
  }
}

/** What the card of a nested run shows of its report; the model gets all of it. */
export function openingOf(report: string): string {
  const opening = cutText(report, SUBAGENT_CARD_CHARS)
  return opening === report ? report : `${opening}\n${agentText('subAgent.cut')}`
}

function subAgentRender(report: string): ToolRender {
  return {
    kind: 'meta',
    title: agentText('subAgent.title'),
    detail: openingOf(report) || agentText('subAgent.noReport'),
    tags: [agentText('subAgent.tag')],
  }
}

function summarizeFailure(text: string): string {
  const [firstLine = ''] = text.split('\n', 1)
  return cutText(firstLine.trim(), LEDGER_CHARS)
}
