/** What the account service tells of a user, its models and its plans. */

export interface AccountProfile {
  username?: string
  email?: string
  /** "free", "lite", "pro", "max" or "admin". */
  plan?: string
  questionsUsed?: number
  questionsLimit?: number
  remainingQuestions?: number
  extraCredits?: number
  totalCredits?: number
  /** Older names of `questionsUsed` and `questionsLimit`. */
  quotaUsed?: number
  quotaTotal?: number
}

export interface AccountFailure {
  error: string
  /** The service's own, or "SIGNED_OUT" (no token is held) or "NO_SERVICE" (no address is set). */
  code?: string
}

export type SignInAnswer = { ok: true; user: AccountProfile } | AccountFailure

/** The password was right; the code that was mailed must follow. */
export interface CodeRequest {
  requireCode: true
  loginToken: string
  emailHint?: string
}

export interface HostedProvider {
  provider: string
  name?: string
  availableModels?: string[]
  defaultModel?: string
  creditRates?: Record<string, number>
}

export interface PaymentPlan {
  id: string
  name?: string
  label?: string
  price?: number | string
}

export interface CreditsUpdate {
  used: number
}
