import type { ActivePlan } from '../types/conversation.ts'

/** For each message the plan that it is the first to carry out, else nothing. Later replies mark the steps of the same. */
export function approvedPlansOf(chat: readonly { role: string; plan?: ActivePlan }[]): string[] {
  const plans = chat.map(
    // The summary of a compaction keeps the plan for the user, and tells the model only its gist.
    ({ role, plan }) => (role === 'assistant' && plan?.status !== 'proposed' && plan?.planText) || '',
  )
  return plans.map((plan, position) => (plans.indexOf(plan) === position ? plan : ''))
}
