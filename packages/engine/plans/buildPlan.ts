/** Making a plan: from a submission, from the items of a task list, or from what was saved with a session. */

import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { asNumber, asText } from '@larkspan/core/json/coerce.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import { cutText, cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import {
  type AgentPlan,
  type PlanBatch,
  type PlanProgress,
  type PlanStep,
  STEP_STATUSES,
  type StepStatus,
} from '@larkspan/core/types/plan.ts'
import { derivePlanTitle, parseStepsFromPlan } from './planText.ts'

export const MAX_PLAN_TEXT = 50_000
const MAX_SUMMARY_CHARS = 2000
const MAX_LONE_STEP_CHARS = 200

/** A plan that waits for approval. `args` are those of the `submit_plan` call; its `steps` win over the text. */
export function buildProposedPlan(sessionId: string, planText: string, args: Fields = {}): AgentPlan {
  const steps = readSteps(planText, listOf(args.steps))
  return {
    id: planIdFor(sessionId),
    title: asText(args.title) || derivePlanTitle(planText, agentText('plan.untitled')),
    summary: cutText(planText, MAX_SUMMARY_CHARS),
    planText: cutText(planText, MAX_PLAN_TEXT),
    batches: batchesOf(steps),
    steps,
    status: 'proposed',
    currentBatch: 0,
    ...madeNow(),
    pauseBetweenBatches: args.pauseBetweenBatches === true,
  }
}

/** A task list that the model keeps by itself; it needs no approval. */
export function buildAdhocPlan(sessionId: string, todos: readonly unknown[]): AgentPlan {
  const items = todos.map(fieldsOf)
  const steps = items.map(({ id, title, status }, index) => ({
    id: asText(id) || `s${index + 1}`,
    title: asText(title) || asText(id) || agentText('plan.step', { number: index + 1 }),
    status: readStatus(status),
    batch: 1,
  }))
  return {
    id: `adhoc_${cutText(sessionId, 12)}`,
    title: agentText('plan.taskList'),
    summary: '',
    batches: batchesOf(steps),
    steps,
    status: 'approved',
    currentBatch: 1,
    ...madeNow(),
  }
}

/** Null when the snapshot has no usable step. The status follows from the steps alone. */
export function buildSavedPlan(sessionId: string, snapshot: unknown): AgentPlan | null {
  const saved = fieldsOf(snapshot)
  const steps = listOf(saved.steps).map(fieldsOf).flatMap(readSavedStep)
  if (steps.length === 0) return null
  const batches = listOf(saved.batches).map(fieldsOf).flatMap(readSavedBatch)
  const { done, total } = progressOf(steps)
  const unfinished = done > 0 ? 'executing' : 'approved'
  return {
    id: firstText(saved.planId, saved.id, planIdFor(sessionId)),
    title: firstText(saved.title, agentText('plan.untitled')),
    summary: cutText(firstText(saved.summary, saved.plan), MAX_PLAN_TEXT),
    planText: cutText(firstText(saved.planText, saved.plan, saved.summary), MAX_PLAN_TEXT),
    batches: batches.length > 0 ? batches : batchesOf(steps),
    steps,
    status: done === total ? 'completed' : unfinished,
    currentBatch: Math.max(0, ...steps.map(({ batch }) => batch)),
    createdAt: Number(saved.createdAt) || Date.now(),
    updatedAt: Number(saved.updatedAt) || Date.now(),
    pauseBetweenBatches: saved.pauseBetweenBatches === true,
  }
}

export function progressOf(steps: readonly PlanStep[]): PlanProgress {
  return { done: steps.length - openStepsOf(steps).length, total: steps.length }
}

export function openStepsOf(steps: readonly PlanStep[]): PlanStep[] {
  return steps.filter(({ status }) => status === 'pending' || status === 'in_progress')
}

function readSteps(planText: string, structured: unknown[]): PlanStep[] {
  const listed = structured.length > 0 ? structured : parseStepsFromPlan(planText).steps
  const loneStep = { title: cutWithEllipsis(planText, MAX_LONE_STEP_CHARS) || agentText('plan.untitled') }
  const entries = listed.length > 0 ? listed : [loneStep]
  return entries.map(fieldsOf).map((entry, index) => ({
    id: `s${index + 1}`,
    title: asText(entry.title) || agentText('plan.step', { number: index + 1 }),
    status: 'pending',
    ...readScope(entry),
  }))
}

function readSavedStep(entry: Fields): PlanStep[] {
  const { id, title, status, activeForm, verify } = entry
  if (typeof id !== 'string' || !id) return []
  const notes = {
    ...(typeof activeForm === 'string' && { activeForm }),
    ...(typeof verify === 'string' && { verify }),
  }
  return [{ id, title: asText(title), status: readStatus(status), ...readScope(entry), ...notes }]
}

function readSavedBatch({ id, title, stepIds }: Fields): PlanBatch[] {
  if (typeof id !== 'number' || !Number.isFinite(id)) return []
  return [{ id, title: asText(title), stepIds: listOf(stepIds).map(asText) }]
}

function readScope({ batch, files, tools }: Fields): Pick<PlanStep, 'batch' | 'files' | 'tools'> {
  return {
    batch: asNumber(batch) || 1,
    ...(Array.isArray(files) && { files: files.map(asText) }),
    ...(Array.isArray(tools) && { tools: tools.map(asText) }),
  }
}

function readStatus(status: unknown): StepStatus {
  return STEP_STATUSES.find((known) => known === status) ?? 'pending'
}

function batchesOf(steps: PlanStep[]): PlanBatch[] {
  return [...Map.groupBy(steps, ({ batch }) => batch)]
    .sort(([a], [b]) => a - b)
    .map(([id, members]) => ({
      id,
      title: agentText('plan.batch', { number: id }),
      stepIds: members.map((step) => step.id),
    }))
}

const planIdFor = (sessionId: string) => `plan_${cutText(sessionId, 16) || 'anon'}`

const madeNow = (now = Date.now()) => ({ createdAt: now, updatedAt: now })
