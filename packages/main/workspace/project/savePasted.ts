/** What was pasted is no file yet, and the agent's tools read only files. */
import { hash } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { getToolOutputsDir } from '@larkspan/engine/results/toolOutput.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { MIME_TYPES } from './fileContent.ts'
import { pickedFiles } from './trust.ts'

const NAME_CHARS = 20

export const pastedImagesFolder = (): string => join(getUserDataPath(), 'pasted-images')
/** A background run may read what lies here, too. The outputs around it are deleted after a day, but not its files. */
export const pastedTextsFolder = (): string => join(getToolOutputsDir(), 'pasted-texts')

/** Throws for anything but a picture. */
export async function savePastedImage(dataUri: string): Promise<string> {
  const [head = '', mime] = /^data:([^;,]+);base64,/.exec(dataUri) ?? []
  const extension = Object.keys(MIME_TYPES).find((known) => MIME_TYPES[known] === mime)
  if (!extension) throw new Error('not-an-image')
  const bytes = Buffer.from(dataUri.slice(head.length), 'base64')
  return save(pastedImagesFolder(), digestOf(bytes) + extension, bytes)
}

export const savePastedText = (name: string, text: string): Promise<string> =>
  save(pastedTextsFolder(), `${digestOf(`${name}\0${text}`)}.txt`, text)

/** In place of a name, so that the same is kept once. */
const digestOf = (content: string | Uint8Array) => hash('sha256', content).slice(0, NAME_CHARS)

/** Answers its path in a private folder, where it counts as picked. */
async function save(folder: string, name: string, content: string | Uint8Array): Promise<string> {
  const path = join(folder, name)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  writeStoredFile(path, content, { mode: 0o600 })
  pickedFiles.add(path)
  return path
}
