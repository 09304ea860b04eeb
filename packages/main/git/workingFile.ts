/** A file of the working tree as a text that can be written back without changing a byte of what stays. */
import { isUtf8 } from 'node:buffer'
import { lstat, readFile } from 'node:fs/promises'
import { decodeOutput } from '@larkspan/system/decodeOutput.ts'
import { rememberEncoding } from '../workspace/project/encoding.ts'

const MAX_TEXT_BYTES = 4 * 1024 * 1024

/** What is no plain file of a modest size counts as binary: a link may lead anywhere, and a pipe never ends. */
export type WorkingFile = { kind: 'text'; text: string } | { kind: 'binary' } | { kind: 'missing' }

/** Never rejects. A `writeFile` that follows keeps the file's encoding. */
export async function readWorkingFile(path: string): Promise<WorkingFile> {
  try {
    const stat = await lstat(path)
    if (!stat.isFile() || stat.size > MAX_TEXT_BYTES) return { kind: 'binary' }
    const bytes = await readFile(path)
    const text = textOfBytes(bytes)
    if (text === undefined) return { kind: 'binary' }
    const legacy = process.platform === 'win32' ? 'gbk' : 'latin1'
    rememberEncoding(path, isUtf8(bytes) ? 'utf-8' : legacy)
    return { kind: 'text', text }
  } catch {
    return { kind: 'missing' }
  }
}

/** With its byte-order mark. Nothing for binary data, and for bytes that a text could not give back. */
export function textOfBytes(bytes: Uint8Array): string | undefined {
  if (bytes.includes(0)) return undefined
  if (isUtf8(bytes)) return Buffer.from(bytes).toString()
  const text = decodeOutput(bytes)
  return text.includes('\uFFFD') ? undefined : text
}
