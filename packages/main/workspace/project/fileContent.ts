/** Reading and writing one file of a project. The path has passed the guard; failures are thrown with their reason. */
import {
  accessSync,
  constants,
  createReadStream,
  existsSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, extname, resolve } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { decodeBeginning, decodeText } from '@larkspan/system/decodeText.ts'
import { findReservedName } from '@larkspan/system/findReservedName.ts'
import { mayBeHeld } from '@larkspan/system/movePath.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { drawsTooMuch } from './drawsTooMuch.ts'
import { encodeForWrite, legacyEncodingOf, rememberEncoding } from './encoding.ts'
import { getCurrentProjectPath } from './trust.ts'
import { markProjectWritten } from './watcher.ts'

const MB = 1024 * 1024
/** More than this would take the page down, and the user's unsaved tabs with it. */
const MAX_OPEN_MB = 50
const BEGINNING_BYTES = 20_000

export const MIME_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
}

export async function readFile(path: string): Promise<string> {
  refuseInMissingProject(path)
  const { text, encoding } = decodeText(readBytes(path))
  rememberEncoding(path, encoding)
  return text
}

/** More than an attachment shows of a text. */
export async function readBeginning(path: string): Promise<string> {
  const bytes = await buffer(createReadStream(path, { end: BEGINNING_BYTES - 1 }))
  return bytes.length < BEGINNING_BYTES ? decodeText(bytes).text : decodeBeginning(bytes)
}

export async function readDataUrl(path: string): Promise<string> {
  const type = MIME_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'
  const bytes = readBytes(path)
  if (type === MIME_TYPES['.svg'] && drawsTooMuch(decodeText(bytes).text))
    throw new Error(say('file.drawsTooMuch', { name: basename(path) }))
  return `data:${type};base64,${bytes.toString('base64')}`
}

/**
 * Keeps the file's encoding where the text fits it. When it throws, the old content is still there. Gives what it has
 * written, which may not be what is there a moment later; nothing, and writes nothing, where the file is not `asSeen`.
 */
export function writeFile(
  path: string,
  text: string,
  asSeen?: (path: string) => boolean,
): Buffer | undefined {
  refuseInMissingProject(path)
  // Moving a sibling over the file would succeed even where the user has made it read-only.
  if (existsSync(path)) accessSync(path, constants.W_OK)
  else refuseReservedName(path)
  const wasGbk = legacyEncodingOf(path) === 'gbk'
  const { bytes, encoding } = encodeForWrite(path, text)
  let isAsSeen = true
  const isWanted = asSeen && ((at: string) => (isAsSeen = asSeen(at)))
  try {
    writeStoredFile(path, bytes, { isWanted })
  } catch (error) {
    // Windows refuses to replace a file that another program holds open, but lets us write into it.
    // Not so when the disk is what failed: writing into the file would empty it first.
    if ((error as NodeJS.ErrnoException).syscall !== 'rename' || !mayBeHeld(error)) throw error
    writeOver(path, bytes)
  }
  if (!isAsSeen) return undefined
  markProjectWritten(path)
  rememberEncoding(path, encoding)
  // Not of an agent's own copy of the project.
  if (wasGbk && encoding !== 'gbk' && within(getCurrentProjectPath(), resolve(path)))
    sendToPage('project:reencoded', { note: say('file.nowUtf8', { name: basename(path) }) })
  return bytes
}

/** One that cannot be read is taken for unchanged, or it could never be saved. */
export function holds(path: string, text: string): boolean {
  try {
    return decodeText(readBytes(path)).text === text
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ENOENT'
  }
}

function writeOver(path: string, bytes: Uint8Array): void {
  try {
    writeFileSync(path, bytes)
  } catch (error) {
    const isHeld = (error as NodeJS.ErrnoException).code === 'EBUSY'
    throw isHeld ? new Error(say('file.held', { name: basename(path) }), { cause: error }) : error
  }
}

/**
 * Throws inside a project, by default the open one, whose own folder is gone: writing there would make it anew, with this
 * one file, and who reads would take the file alone for deleted.
 */
export function refuseInMissingProject(path: string, project = getCurrentProjectPath()): void {
  if (!existsSync(project) && within(project, resolve(path)))
    throw new Error(say('project.folderGone', { path: project }))
}

/** Throws for a new file or folder whose name Windows would not let the user open or delete. */
export function refuseReservedName(path: string): void {
  const name = findReservedName(path)
  if (name) throw new Error(say('file.nameReserved', { name }))
}

/** At once: the page would hear of a write that fell into the reading before it got the older text. */
function readBytes(path: string): Buffer {
  const stat = statSync(path)
  // Reading a named pipe would never end.
  if (!stat.isFile()) throw new Error(say('file.notRegular', { path }))
  if (stat.size > MAX_OPEN_MB * MB) {
    throw new Error(say('file.tooLarge', { mb: Math.ceil(stat.size / MB), limitMb: MAX_OPEN_MB }))
  }
  return readFileSync(path)
}
