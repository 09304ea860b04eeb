/** The plan or task list of a chat session. */

export const STEP_STATUSES = ['pending', 'in_progress', 'completed', 'skipped'] as const
export type StepStatus = (typeof STEP_STATUSES)[number]

export interface PlanStep {
  id: string
  title: string
  status: StepStatus
  batch: number
  files?: string[]
  tools?: string[]
  /** What the agent is doing while the step is in progress. */
  activeForm?: string
  verify?: string
}

export interface PlanBatch {
  id: number
  title: string
  stepIds: string[]
}

export interface AgentPlan {
  id: string
  title: string
  summary: string
  /** Absent on a task list that the model keeps without a plan. */
  planText?: string
  batches: PlanBatch[]
  steps: PlanStep[]
  status: 'proposed' | 'approved' | 'executing' | 'completed' | 'rejected'
  currentBatch: number
  createdAt: number
  updatedAt: number
  pauseBetweenBatches?: boolean
}

/** A skipped step counts as done. */
export interface PlanProgress {
  done: number
  total: number
}

/** A plan as the page receives it. */
export interface PlanPayload {
  /** The plan's text, uncut. */
  plan: string
  planId: string
  title: string
  steps: PlanStep[]
  batches: PlanBatch[]
  progress: PlanProgress
}

export interface StepUpdate {
  id: string
  status: StepStatus
  activeForm?: string
}
