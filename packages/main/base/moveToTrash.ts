/** The system's trash, from which the user can take things back. */
import trash from 'trash'

/** Rejects where there is none, and leaves the file or folder as it was. */
export const moveToTrash = (path: string): Promise<void> => trash(path, { glob: false })
