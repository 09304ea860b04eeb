/** The system's trash, from which the user can take things back. */
import { parse, resolve } from 'node:path'
import { isFixedDrive } from '@larkspan/system/windows.ts'

/** Answers false where the trash does not take a file or folder, and leaves it as it was. */
export async function moveToTrash(path: string): Promise<boolean> {
  // From all other drives Windows deletes for good, and says nothing.
  if (process.platform === 'win32' && !isFixedDrive(parse(resolve(path)).root)) return false
  try {
    const { default: trash } = await import('trash')
    await trash(path, { glob: false })
    return true
  } catch (error) {
    console.warn('[Trash] does not take', path, error)
    return false
  }
}
