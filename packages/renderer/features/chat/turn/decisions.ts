/** The user's answers to the cards of the running turn. A card closes whether or not its answer gets through. */
import { errorText } from '@larkspan/core/result.ts'
import type { ToolDecision } from '@larkspan/core/types/agentRun.ts'
import type { AskUserAnswer } from '@larkspan/core/types/askUser.ts'
import type { ActivePlan } from '@larkspan/core/types/conversation.ts'
import type { PlanPayload } from '@larkspan/core/types/plan.ts'
import type { ToolPendingEvent } from '@larkspan/core/types/turn.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { setAgentMode } from '../agentModes.ts'
import { aiStore, withPlan } from '../aiStore.ts'
import { autoSaveSession } from '../autoSaveSession.ts'
import { forgetCard, writtenOn } from '../cards/cardAnswers.ts'
import { turnStore } from './turnStore.ts'

export type PlanAction = ToolDecision['action'] | 'approve-auto'

export function decideTool(action: ToolDecision['action'], feedback?: string): void {
  const { pendingTool } = turnStore.getState()
  if (!pendingTool) return
  if (action === 'feedback') forgetCard(pendingTool.decisionId)
  turnStore.setState({ pendingTool: undefined })
  bridge.ai.toolDecision(pendingTool.decisionId, action, feedback).catch(ignoreFailure)
}

export function allowToolForSession(): void {
  const { pendingTool, sessionRules } = turnStore.getState()
  if (!pendingTool?.permissionPattern) return
  turnStore.setState({ sessionRules: [...sessionRules, pendingTool.permissionPattern] })
  decideTool('approve')
}

/**
 * Edits are covered by the consent to a folder further up. Other patterns must be equal: that of a chained command begins
 * like that of its first part.
 */
export function isAllowedForSession({ permissionPattern: asked = '' }: ToolPendingEvent): boolean {
  const isFolder = (pattern: string) => /[\\/]\*\*$/.test(pattern)
  return turnStore
    .getState()
    .sessionRules.some(
      (rule) => rule === asked || (isFolder(rule) && isFolder(asked) && asked.startsWith(rule.slice(0, -2))),
    )
}

export function decidePlan(action: PlanAction, feedback?: string): void {
  const { pendingPlan } = turnStore.getState()
  if (!pendingPlan) return
  const { decisionId, plan, planId, title, steps, batches, progress } = pendingPlan
  // What stands on the card is still to be sent when a message has come from the composer.
  if (feedback?.trim() === writtenOn(decisionId)[0]) forgetCard(decisionId)
  turnStore.setState({ pendingPlan: undefined })
  if (action === 'approve-auto') setAgentMode('auto')
  if (action === 'approve' || action === 'approve-auto') {
    const status = action === 'approve' ? 'approved' : 'executing'
    notePlan({ plan, planId, title, steps, batches, progress, status, planText: plan, summary: plan })
  }
  bridge.ai
    .planDecision(action, feedback, decisionId)
    .catch((error) => showToast(t('ai.plan.decisionFailed', { msg: errorText(error) })))
}

/** The plan has been approved, or has come on. */
export function notePlan(plan: ActivePlan): void {
  const { running } = turnStore.getState()
  if (running) running.notePlan(plan)
  else aiStore.setState(({ chatMessages }) => ({ chatMessages: withPlan(chatMessages, plan) }))
}

/** The user has edited the document of the plan that waits. */
export function updatePendingPlan(edited: PlanPayload): void {
  turnStore.setState(({ pendingPlan }) => ({ pendingPlan: pendingPlan && { ...pendingPlan, ...edited } }))
}

/** Gives up the rest of the conversation's plan, for the agent too. */
export async function skipOpenSteps(): Promise<void> {
  const { currentSessionId } = aiStore.getState()
  if (!currentSessionId) return
  const plan = await bridge.ai.planSkipOpenSteps(currentSessionId)
  if (!plan || aiStore.getState().currentSessionId !== currentSessionId) return
  notePlan(plan)
  await autoSaveSession()
}

/** Without answers the choice is the model's. */
export function answerQuestion(answers?: AskUserAnswer[]): void {
  const { pendingQuestion } = turnStore.getState()
  if (!pendingQuestion) return
  if (answers) forgetCard(pendingQuestion.decisionId)
  turnStore.setState({ pendingQuestion: undefined })
  bridge.ai.answerUserQuestion(pendingQuestion.decisionId, answers).catch(ignoreFailure)
}
