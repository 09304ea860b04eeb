/** The page as one turn sees it: where its news goes, each piece marked as this turn's, and who answers its questions. */
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { TurnStreamEvent } from '@larkspan/core/types/turn.ts'
import { getTerminalPrefix } from '@larkspan/engine/commands/getTerminalPrefix.ts'
import { hasDesktop } from '../../base/desktop.ts'
import { sendToPage } from '../../base/events.ts'
import { writePlanArtifact } from '../sessions/planArtifact.ts'
import type { Turn } from '../turn/Turn.ts'
import { newDecisionId, planDecisions, toolDecisions, userAnswers } from './decisions.ts'

type PageOfTurn = Pick<Turn, 'event' | 'user' | 'onChunk' | 'onCallStart'>

export function pageOfTurn(
  turnId: string | undefined,
  sessionId: string | undefined,
  signal: AbortSignal,
): PageOfTurn {
  const stream = (event: TurnStreamEvent) => sendToPage('ai:onAgentStream', { ...event, turnId })
  const nothing = { content: '', done: false }

  return {
    event: {
      sender: {
        send: (channel, payload) => sendToPage(channel, { ...payload, turnId }),
        isDestroyed: () => !hasDesktop(),
      },
    },
    onCallStart: () => stream({ ...nothing, callStart: true }),
    onChunk({ content, reasoning, toolCall, credits }) {
      if (content) stream({ ...nothing, content })
      if (reasoning) stream({ ...nothing, reasoning })
      if (toolCall) stream({ ...nothing, toolCall })
      if (credits) stream({ ...nothing, credits })
    },
    user: {
      requestToolDecision({ name: tool, arguments: args }, id, category, groupId) {
        const decisionId = newDecisionId('dec')
        const rule = tool === 'terminal' && {
          permissionPattern: `${getTerminalPrefix(firstText(args.command))} *`,
        }
        sendToPage('ai:toolPending', {
          id,
          tool,
          status: 'pending',
          args,
          category,
          decisionId,
          ...rule,
          ...(groupId && { groupId }),
          turnId,
        })
        return toolDecisions.wait(decisionId, signal)
      },
      requestPlanApproval(planText, decisionId) {
        try {
          if (sessionId) writePlanArtifact(sessionId, planText)
        } catch (error) {
          console.warn('[Plan] 写入计划文档失败:', errorText(error))
        }
        return planDecisions.wait(decisionId, signal)
      },
      requestUserAnswers({ questions }) {
        const decisionId = newDecisionId('q')
        sendToPage('ai:userQuestion', { decisionId, questions, turnId })
        return userAnswers.wait(decisionId, signal)
      },
    },
  }
}
