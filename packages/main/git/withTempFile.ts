import { randomBytes } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Hands a text to a program as a private file, which lasts as long as `work`. `*` in the name is made unique. */
export async function withTempFile<T>(
  name: string,
  text: string,
  work: (path: string) => Promise<T>,
): Promise<T> {
  const path = join(tmpdir(), name.replace('*', `${Date.now()}-${randomBytes(3).toString('hex')}`))
  await writeFile(path, text, { flag: 'wx', mode: 0o600 })
  try {
    return await work(path)
  } finally {
    await rm(path, { force: true }).catch((error) => console.warn('[Git] A temporary file stays:', error))
  }
}
