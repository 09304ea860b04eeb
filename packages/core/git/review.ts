/** The review of what the agent's last turn changed, and the user's choice of what stays. */
import type { ReviewHunk } from '../diff/hunks.ts'

export interface ReviewFile {
  /** From the repository's top level; the full path outside a repository. */
  relPath: string
  absPath: string
  binary: boolean
  deleted: boolean
  /** None for a binary file, a deleted one, and one too long to compare. */
  hunks: ReviewHunk[]
  addLines: number
  delLines: number
}

export interface TurnReview {
  /** Empty when the session has changed no file. */
  userMessageId: string
  repoRoot: string | null
  files: ReviewFile[]
}

/** A hunk that could not be found in the file as it is now. */
export interface SkippedReviewHunk {
  id: string
  reason: string
}

export interface ReviewFileOutcome {
  relPath: string
  /** How many hunks were taken back. */
  applied: number
  skipped: SkippedReviewHunk[]
  staged: boolean
  note?: string
}

export interface ReviewApplyResult {
  files: ReviewFileOutcome[]
  /** Some file has skipped hunks, or was not staged for a reason that its note gives. */
  hasSkipped: boolean
}

/** What can be kept or taken back in a file: its deletion, or each of its hunks. */
export const selectionKeys = ({ deleted, relPath, hunks }: ReviewFile): string[] =>
  deleted ? [`${relPath}#delete`] : hunks.map(({ id }) => id)
