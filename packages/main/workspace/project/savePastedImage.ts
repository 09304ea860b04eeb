/** A pasted picture is no file yet, and the agent's tools read only files. */
import { hash } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { MIME_TYPES } from './fileContent.ts'
import { pickedFiles } from './trust.ts'

const NAME_CHARS = 20

export const pastedImagesFolder = (): string => join(getUserDataPath(), 'pasted-images')

/** Answers its path in a private folder, where it counts as picked. Throws for anything but a picture. */
export async function savePastedImage(dataUri: string): Promise<string> {
  const [head = '', mime] = /^data:([^;,]+);base64,/.exec(dataUri) ?? []
  const extension = Object.keys(MIME_TYPES).find((known) => MIME_TYPES[known] === mime)
  if (!extension) throw new Error('not-an-image')
  const bytes = Buffer.from(dataUri.slice(head.length), 'base64')
  const folder = pastedImagesFolder()
  // Named by its content, so that the same picture is kept once.
  const path = join(folder, hash('sha256', bytes).slice(0, NAME_CHARS) + extension)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  writeStoredFile(path, bytes, { mode: 0o600 })
  pickedFiles.add(path)
  return path
}
