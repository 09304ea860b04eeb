import type { AccountProfile } from '@larkspan/core/types/account.ts'

/** The figures of a profile. What the service has worked out itself counts, 0 too. */
export function creditsOf(user: AccountProfile) {
  const limit = user.questionsLimit ?? user.quotaTotal ?? 0
  const used = user.questionsUsed ?? user.quotaUsed ?? 0
  const other = user.extraCredits ?? 0
  const remaining = user.remainingQuestions ?? Math.max(0, limit - used)
  const percentUsed = limit > 0 ? Math.min(100, Math.round((used / limit) * 100)) : 0
  return { limit, used, other, remaining, total: user.totalCredits ?? remaining + other, percentUsed }
}
