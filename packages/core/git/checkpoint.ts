/** Checkpoints as the page sees them. */

export interface CheckpointView {
  id: string
  createdAt: number
  /** Taken after an agent turn, or as the undo point of a restore. */
  kind: 'turn' | 'pre-restore'
  /** In the language of the moment at which it was taken. */
  label: string
  fileCount: number
  /** With `userMessageId`, the turn to which the chat goes back. */
  sessionId?: string
  userMessageId?: string
  /** Names what the snapshot had to leave out. */
  warning?: string
}

/** What a restore does to a path. */
export interface CheckpointChange {
  path: string
  kind: 'delete' | 'restore' | 'overwrite'
}

export interface CheckpointPreview {
  tree: string
  changes: CheckpointChange[]
  counts: Record<CheckpointChange['kind'], number>
}

export interface CheckpointRestoreResult {
  changed: number
  /** The paths that still differ from the checkpoint. */
  verifyFailed: string[]
  verifySkipped: boolean
  /** The checkpoint that undoes this restore. */
  preRestoreId: string
}
