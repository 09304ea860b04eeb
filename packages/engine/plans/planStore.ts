/** The one plan of each chat session, in memory; the host saves it with the session. */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import type { Result } from '@larkspan/core/result.ts'
import type { AgentPlan, PlanPayload, PlanProgress, PlanStep, StepUpdate } from '@larkspan/core/types/plan.ts'
import { buildProposedPlan, buildSavedPlan, MAX_PLAN_TEXT, openStepsOf, progressOf } from './buildPlan.ts'
import { derivePlanTitle } from './planText.ts'

const STEP_MARKS = { completed: '[x]', in_progress: '[~]', pending: '[ ]', skipped: '[ ]' }

export class PlanStore {
  readonly #plans = new Map<string, AgentPlan>()
  readonly #leftOpen = new WeakSet<AgentPlan>()
  readonly #approved = new WeakSet<AgentPlan>()

  upsertPlan(sessionId: string, plan: AgentPlan): void {
    this.#plans.set(sessionId, plan)
  }

  /** The live record, not a copy. */
  getPlan(sessionId: string): AgentPlan | null {
    return this.#plans.get(sessionId) ?? null
  }

  removePlan(sessionId: string): void {
    this.#plans.delete(sessionId)
  }

  approvePlan(sessionId: string): void {
    const plan = this.getPlan(sessionId)
    if (!plan) return
    this.#leftOpen.delete(plan)
    this.#approved.add(plan)
    plan.status = 'approved'
    plan.currentBatch = 1
    plan.updatedAt = Date.now()
  }

  /** Only a plan that still waits for approval can be rejected. */
  rejectPlan(sessionId: string): void {
    const plan = this.getPlan(sessionId)
    if (plan?.status === 'proposed') plan.status = 'rejected'
  }

  /** Nobody carries it out in this chat. Its steps stay open, for a chat that takes it up later. */
  closePlan(sessionId: string): void {
    const plan = this.getPlan(sessionId)
    if (plan) plan.status = 'completed'
  }

  /** A new request begins. Until a step is marked, what an earlier one has not finished is none of its business. */
  leaveOpen(sessionId: string): void {
    const plan = this.getPlan(sessionId)
    if (!plan) return
    this.#leftOpen.add(plan)
    this.#approved.delete(plan)
  }

  /** The user has approved the plan, and asked for nothing else since. */
  isStillApproved(sessionId: string): boolean {
    const plan = this.getPlan(sessionId)
    return plan !== null && this.#approved.has(plan)
  }

  isLeftOpen(plan: AgentPlan): boolean {
    return this.#leftOpen.has(plan)
  }

  /** The user's edit of a plan that waits for approval; it goes on waiting. */
  updatePlanDraft(sessionId: string, planText: string): Result<{ plan: AgentPlan }> {
    const plan = this.getPlan(sessionId)
    const text = planText.trim()
    if (!plan) return { ok: false, error: agentText('plan.noDraft') }
    if (plan.status !== 'proposed') return { ok: false, error: agentText('plan.noLongerDraft') }
    if (!text) return { ok: false, error: agentText('plan.draftEmpty') }
    if (text.length > MAX_PLAN_TEXT)
      return { ok: false, error: agentText('plan.draftTooLong', { limit: MAX_PLAN_TEXT }) }

    const { title, createdAt, id, pauseBetweenBatches } = plan
    const edited = buildProposedPlan(sessionId, text, {
      title: derivePlanTitle(text, title),
      pauseBetweenBatches,
    })
    return { ok: true, plan: Object.assign(plan, edited, { id, createdAt }) }
  }

  /** Unknown ids are skipped; it fails only when no id is known. Starting a step sets back the one in progress. */
  markSteps(sessionId: string, updates: readonly StepUpdate[]): Result<{ plan: AgentPlan }> {
    const plan = this.getPlan(sessionId)
    if (!plan) return { ok: false, error: agentText('plan.none') }
    const marked = new Set<PlanStep>()
    for (const { id, status, activeForm } of updates) {
      const step = plan.steps.find((candidate) => candidate.id === id)
      if (step) marked.add(Object.assign(step, { status }, activeForm && { activeForm }))
    }
    if (marked.size === 0) {
      const ids = updates.map(({ id }) => id || agentText('plan.emptyId')).join(', ')
      const known = plan.steps.map(({ id }) => id).join(', ')
      return { ok: false, error: agentText('plan.unknownSteps', { ids, known }) }
    }

    this.#leftOpen.delete(plan)
    const running = plan.steps.filter(({ status }) => status === 'in_progress')
    if (running.some((step) => marked.has(step))) {
      for (const step of running) if (!marked.has(step)) step.status = 'pending'
    }
    plan.status = statusAfterMarking(plan)
    plan.updatedAt = Date.now()
    return { ok: true, plan }
  }

  /** Gives up the rest of the plan, which the model is reminded of until every step is done. */
  skipOpenSteps(sessionId: string): AgentPlan | null {
    const plan = this.getPlan(sessionId)
    const open = openStepsOf(plan?.steps ?? [])
    this.markSteps(
      sessionId,
      open.map(({ id }) => ({ id, status: 'skipped' })),
    )
    return plan
  }

  toProgress(sessionId: string): PlanProgress {
    return progressOf(this.getPlan(sessionId)?.steps ?? [])
  }

  /** The plan as the model sees it before every call; empty once it is rejected or completed. */
  toContextString(sessionId: string): string {
    const plan = this.getPlan(sessionId)
    if (!plan || plan.status === 'rejected' || plan.status === 'completed') return ''
    const lines = plan.title
      ? [agentText('plan.heading', { title: plan.title, progress: describeProgress(plan.steps) })]
      : []
    for (const { id, title, stepIds } of plan.batches) {
      const steps = stepIds.flatMap((stepId) => plan.steps.find((step) => step.id === stepId) ?? [])
      const heading = agentText('plan.batchHeading', { id, title, progress: describeProgress(steps) })
      lines.push(heading, ...steps.map(describeStep))
    }
    return lines.join('\n')
  }

  /** A snapshot that cannot be used gives null and leaves the session's plan as it is. */
  restorePlan(sessionId: string, saved: unknown): AgentPlan | null {
    const plan = buildSavedPlan(sessionId, saved)
    if (!plan) return null
    this.upsertPlan(sessionId, plan)
    this.leaveOpen(sessionId)
    return plan
  }
}

export const planStore = new PlanStore()

/** Stores the submitted plan in place of the session's earlier one, and gives what the page is to show. */
export function buildPlanFromSubmission(
  sessionId: string,
  planText: string,
  args?: Fields,
): { payload: PlanPayload; plan: AgentPlan } {
  const plan = buildProposedPlan(sessionId, planText, args)
  planStore.upsertPlan(sessionId, plan)
  const { id, title, steps, batches } = structuredClone(plan)
  return { plan, payload: { plan: planText, planId: id, title, steps, batches, progress: progressOf(steps) } }
}

function statusAfterMarking({ status, steps }: AgentPlan): AgentPlan['status'] {
  if (status === 'proposed' || status === 'rejected') return status
  const { done, total } = progressOf(steps)
  if (done === total) return 'completed'
  return status === 'completed' ? 'executing' : status
}

function describeProgress(steps: PlanStep[]): string {
  const { done, total } = progressOf(steps)
  return `${done}/${total}`
}

function describeStep({ id, title, status, activeForm }: PlanStep): string {
  const doing = status === 'in_progress' && activeForm ? agentText('plan.doing', { activeForm }) : ''
  return `- ${STEP_MARKS[status]} ${id} ${title}${doing}`
}
