/** What the page learns of the files that the agent's turns changed. */

/** The changes of one turn. */
export interface BatchSummary {
  userMessageId: string
  startedAt?: number
  /** A file that was changed twice counts twice. */
  fileCount: number
  linesChanged: number
  paths: string[]
  /** Absent unless they are exact for the whole batch. */
  added?: number
  removed?: number
}

export interface RevertedFile {
  path: string
  linesChanged: number
  partial?: boolean
  skippedHunks?: number
}

export interface SkippedFile {
  path: string
  reason: string
}

/** Of an undo, a redo or a rewind. None fails as a whole: a file that could not follow is in `skipped`. */
export interface RevertResult {
  ok: true
  reverted: RevertedFile[]
  skipped: SkippedFile[]
  /** Why nothing was attempted. */
  reason?: 'no-batch' | 'no-files' | 'no-target' | 'no-range'
  droppedTurns?: number
}
