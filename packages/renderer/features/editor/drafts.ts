/** Files that are being edited outside the tabs, such as a circuit. Closing treats their edits like a tab's. */

export interface UnsavedFile {
  id: string
  filePath: string
  fileName: string
  content: string
  /** The text on disk from which the edits began. */
  savedContent?: string
  /** Somebody else has changed the file, and the user has not chosen a version yet. */
  isStale: boolean
  giveUp(): void
}

interface Draft {
  /** Never rejects. */
  save(): Promise<unknown>
  /** Nothing while every edit is on disk. */
  unsaved(): UnsavedFile | undefined
}

export const drafts = new Set<Draft>()

export const unsavedDrafts = (): UnsavedFile[] => [...drafts].flatMap((draft) => draft.unsaved() ?? [])
