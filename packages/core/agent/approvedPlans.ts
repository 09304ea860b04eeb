import type { ActivePlan } from '../types/conversation.ts'

/**
 * For each message the plan that it is the first to carry out, else nothing. Later replies mark the steps of the same. A
 * draft that was written as an answer stands in the message itself, and the user may have approved another.
 */
export function approvedPlansOf(
  chat: readonly { role: string; content?: string | null; plan?: ActivePlan }[],
): string[] {
  const plans = chat.map(
    // The summary of a compaction keeps the plan for the user, and tells the model only its gist.
    ({ role, plan }) => (role === 'assistant' && plan?.status !== 'proposed' && plan?.planText) || '',
  )
  return plans.map((plan, position) =>
    plans.indexOf(plan) !== position || chat[position]!.content?.includes(plan) ? '' : plan,
  )
}
