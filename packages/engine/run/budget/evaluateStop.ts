/** Whether a loop must stop, and for the weightiest of its reasons: an abort, then a fatal error, then a budget. */
import { errorText } from '@larkspan/core/result.ts'
import type { BudgetBreach, BudgetTracker } from './BudgetTracker.ts'

export interface StopInputs {
  signal?: { aborted: boolean; reason?: unknown }
  fatal?: { error: unknown; cause?: unknown }
  budget?: BudgetTracker
}

export type StopDecision =
  | { kind: 'abort'; reason: string }
  | { kind: 'fatal'; error: unknown; cause?: unknown }
  | { kind: 'budget'; breach: BudgetBreach }
  | { kind: 'continue' }

export function evaluateStop({ signal, fatal, budget }: StopInputs): StopDecision {
  if (signal?.aborted) return { kind: 'abort', reason: errorText(signal.reason ?? '') || 'Aborted by signal' }
  if (fatal) return { kind: 'fatal', ...fatal }
  const breach = budget?.check()
  return breach ? { kind: 'budget', breach } : { kind: 'continue' }
}
