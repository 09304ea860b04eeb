/** What a run tells its host. A window that has closed, or a log that fails, never breaks the run. */
import type { AgentStreamEvent, PlanEvent, ToolStepEvent } from '@larkspan/core/types/agentRun.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import type { RunEvent, RunnerScope } from './AgentRunnerOptions.ts'
import type { Run } from './Run.ts'

export function send(run: Run, event: AgentStreamEvent): void {
  if (run.options.onStream) run.options.onStream(event)
  else safeSend(run, 'ai:onAgentStream', event)
}

/** Tells the page that the text so far was not the answer: another turn follows. */
export function sendContinue(run: Run): void {
  send(run, { content: '', done: false, toolCall: true })
}

export function sendPlan(run: Run, plan: PlanEvent): void {
  safeSend(run, 'ai:plan', plan)
}

/** The one way to send a step, so that none is left running and none of a nested run is left unmarked. */
export function sendStep(run: Run, step: ToolStepEvent): void {
  if (step.status === 'running') run.startedSteps.set(step.id, step.tool)
  else run.startedSteps.delete(step.id)
  const scope = run.options.stepScope
  safeSend(
    run,
    'ai:toolStep',
    scope ? { ...step, id: scope.idPrefix + step.id, groupId: scope.groupId } : step,
  )
}

export function scopeUnder(stepId: string): RunnerScope {
  return { idPrefix: `${stepId}:`, groupId: stepId }
}

export function interruptOpenSteps(run: Run): void {
  for (const [id, tool] of run.startedSteps) {
    console.warn(`[Agent] 回合结束仍有未完成工具 ${tool}（${id}），标记中断`)
    sendStep(run, { id, tool, status: 'interrupted' })
  }
}

export function historyMsg(run: Run, message: ChatMessage): void {
  ignoringFailure(() => run.options.onHistoryMessage?.(message))
}

export function indexMsg(run: Run, role: 'assistant' | 'tool', content: string): void {
  if (content) run.options.onSessionMessage?.({ role, content })
}

/** For the callbacks of the host that the run can do without. */
export function ignoringFailure<T>(callback: () => T): T | undefined {
  try {
    return callback()
  } catch {
    return undefined // the host's own trouble, and no reason to give up the user's job
  }
}

function safeSend(run: Run, ...event: RunEvent): void {
  ignoringFailure(() => {
    const { sender } = run.options.event
    if (sender && !sender.isDestroyed()) sender.send(...event)
  })
}
