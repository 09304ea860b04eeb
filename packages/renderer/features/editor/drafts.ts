/** Files that are being edited outside the tabs, such as a circuit. Closing treats their edits like a tab's. */
import { roreruzOZI } from '../../base/bridge.ts'

export interface UnsavedFile {
  id: string
  filePath: string
  fileName: string
  content: string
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

/** For when nobody can be asked: the edits go beside their file, under an ending that no build compiles. Answers that path. */
export async function saveBeside({ filePath, content }: UnsavedFile): Promise<string> {
  const path = `${filePath}.${Date.now()}.unsaved`
  await roreruzOZI.project.save(path, content)
  return path
}
