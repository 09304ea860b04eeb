import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { makeTempFolder } from '@larkspan/system/tempFolders.ts'

/** Hands a text to a program as a private file, which lasts as long as `work`, or until the next start after a kill. */
export async function withTempFile<T>(
  name: string,
  text: string,
  work: (path: string) => Promise<T>,
): Promise<T> {
  const folder = await makeTempFolder('pelorand-git')
  try {
    const path = join(folder, name)
    await writeFile(path, text, { mode: 0o600 })
    return await work(path)
  } finally {
    await rm(folder, { recursive: true, force: true }).catch((error) =>
      console.warn('[Git] A temporary file stays:', error),
    )
  }
}
