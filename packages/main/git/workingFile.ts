/** A file of the working tree as a text that can be written back without changing a byte of what stays. */
import { lstat, readFile } from 'node:fs/promises'
import { decodeText, type Encoding } from '@larkspan/system/decodeText.ts'
import { rememberEncoding } from '../workspace/project/encoding.ts'

const MAX_TEXT_BYTES = 4 * 1024 * 1024

/** What is no plain file of a modest size counts as binary: a link may lead anywhere, and a pipe never ends. */
export type WorkingFile =
  { kind: 'text'; text: string } | { kind: 'binary'; isTooLarge: boolean } | { kind: 'missing' }

/** Never rejects. A `writeFile` that follows keeps the file's encoding. */
export async function readWorkingFile(path: string): Promise<WorkingFile> {
  try {
    const stat = await lstat(path)
    const isTooLarge = stat.isFile() && stat.size > MAX_TEXT_BYTES
    const decoded = stat.isFile() && !isTooLarge && decodeExactly(await readFile(path))
    if (!decoded) return { kind: 'binary', isTooLarge }
    rememberEncoding(path, decoded.encoding)
    return { kind: 'text', text: decoded.text }
  } catch {
    return { kind: 'missing' }
  }
}

/** Nothing for binary data. */
export const textOfBytes = (bytes: Uint8Array): string | undefined => decodeExactly(bytes)?.text

/** As the editor reads it, but with its byte-order mark. */
function decodeExactly(bytes: Uint8Array): { text: string; encoding: Encoding } | undefined {
  if (bytes.includes(0)) return undefined
  const decoded = decodeText(bytes)
  const isUtf8 = decoded.encoding.startsWith('utf-8')
  return isUtf8 ? { text: Buffer.from(bytes).toString(), encoding: 'utf-8' } : decoded
}
