/** The user as a background turn sees them: its news goes into the run's conversation, its questions into the inbox. */

import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { PlanDecision, PlanEvent } from '@larkspan/core/types/agentRun.ts'
import { describeCall } from '@larkspan/core/unattended/agentRun.ts'
import type { RunEvent } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import { writePlanArtifact } from '../../agent/sessions/planArtifact.ts'
import type { Turn } from '../../agent/turn/Turn.ts'
import { say } from '../../base/say.ts'
import { timeId } from '../timeId.ts'
import type { AgentRuntime, Answer } from './AgentRuntime.ts'
import { chargeCredits } from './credits.ts'
import { mayCall } from './toolPolicyFor.ts'

const MAX_DETAIL_CHARS = 2000
const MAX_SUMMARY_CHARS = 300
const NO_TEXT = { kind: 'stream', content: '', done: false } as const

export function userOfRun(runtime: AgentRuntime): Pick<Turn, 'event' | 'user' | 'onChunk' | 'onCallStart'> {
  const { record, signal } = runtime
  let planPayload: PlanEvent | undefined
  /** The half answer is of a call that failed, or was put to the user as a plan. It stands until another says something. */
  let isVoid = false

  function send(...[channel, payload]: RunEvent): void {
    // A tool that ignored the stop may still speak when the next turn has begun.
    if (signal !== runtime.signal) return
    if (channel === 'ai:onAgentStream') runtime.hear({ kind: 'stream', ...payload })
    if ('restart' in payload || channel === 'ai:plan') isVoid = true
    if (channel === 'ai:toolStep') {
      runtime.hear({ kind: 'step', ...payload })
      if (payload.status === 'done') runtime.appendOutput(`\n\n${lineOf(payload)}`)
    }
    if (channel === 'ai:toolDetail') runtime.hear({ kind: 'detail', ...payload })
    if (channel === 'ai:plan') planPayload = payload
  }

  return {
    event: { sender: { send, isDestroyed: () => false } },
    onCallStart() {
      runtime.hear({ ...NO_TEXT, callStart: true })
      runtime.appendOutput('\n\n')
    },
    onChunk({ content, reasoning, credits }) {
      if (credits) chargeCredits(runtime, credits.used)
      if (signal.aborted) return
      if (credits) runtime.hear({ ...NO_TEXT, credits })
      if (reasoning) runtime.hear({ ...NO_TEXT, reasoning })
      if (!content) return
      runtime.halfAnswer = (isVoid ? '' : runtime.halfAnswer) + content
      isVoid = false
      runtime.hear({ ...NO_TEXT, content })
      runtime.appendOutput(content)
    },
    user: {
      async requestToolDecision({ name: tool, arguments: args }, _stepId, category) {
        // The policy's gate refuses it anyway, so there is nothing to ask.
        if (!mayCall(record.mode, tool)) return { action: 'approve' }
        const title = say('background.waitsForTool', { tool })
        const detail = describeCall(tool, args)
        return toDecision(
          await runtime.ask({
            kind: 'tool',
            decisionId: newDecisionId('dec'),
            title,
            detail,
            tool,
            category,
            args,
          }),
        )
      },
      async requestPlanApproval(planText, decisionId) {
        try {
          if (!runtime.isDeleted) writePlanArtifact(record.sessionId, planText)
        } catch (error) {
          console.warn('[agents] 写入计划文档失败:', errorText(error))
        }
        const title = say('background.waitsForPlan')
        const detail = cutText(planText, MAX_DETAIL_CHARS)
        return toDecision(
          await runtime.ask({ kind: 'plan', decisionId, title, detail, planText, planPayload }),
        )
      },
      async requestUserAnswers({ questions }) {
        const texts = questions.map(({ question }) => question).filter(Boolean)
        const title = texts[0] ?? say('background.waitsForAnswer')
        const { answers } = await runtime.ask({
          kind: 'question',
          decisionId: newDecisionId('q'),
          title,
          detail: texts.join('\n'),
          questions,
        })
        return { answers: answers ?? null }
      },
    },
  }
}

/** Without it a run that reads for minutes would look idle. */
const lineOf = ({ tool, summary }: { tool: string; summary: string }) =>
  `[${tool}] ${cutText(summary.trim().split('\n')[0]!, MAX_SUMMARY_CHARS)}`

const newDecisionId = (prefix: string) => `${prefix}_${timeId(Date.now(), '_')}`

function toDecision({ action, feedback, mode }: Answer): PlanDecision {
  if (action === 'approve-auto' || (action === 'approve' && mode === 'auto'))
    return { action: 'approve', mode: 'auto', feedback }
  return { action: action === 'approve' || action === 'feedback' ? action : 'reject', feedback }
}
