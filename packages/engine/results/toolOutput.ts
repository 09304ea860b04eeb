/**
 * Tool outputs that are too long for the model: the whole text goes to a file in a private folder, and the model
 * gets its head, its tail and the file's name. Nothing here throws.
 */
import { hash, randomInt } from 'node:crypto'
import * as fs from 'node:fs'
import { join, resolve } from 'node:path'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { cutText, cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import { getUserDataPath } from '@larkspan/system/getUserDataPath.ts'
import { within } from '@larkspan/system/pathGuard.ts'

const DAY_MS = 86_400_000
const MAX_REMEMBERED = 200
const MAX_LABEL_CHARS = 40
/** A tool may put a few words around what it has cut. A text that is longer only quotes it. */
const MAX_AROUND_CUT = 500

/** Without this, a model that reads a saved output back would cause another copy with every read. */
const savedPaths = new Map<string, string>()
/**
 * By the note in a cut text, the length of the first that had it. A tool cuts its answer, and a small window cuts that
 * again: the file is to hold all of it, not the first cut.
 */
const cutLengths = new Map<string, number>()

/** The folder of saved outputs, made again if somebody removed it. */
export function getToolOutputsDir(): string {
  const folder = outputsFolder()
  try {
    fs.mkdirSync(folder, { recursive: true, mode: 0o700 })
  } catch {
    // shows as a failed write, which every caller survives
  }
  return folder
}

/** The path of a file that holds `content`, or the empty text when it could not be written. */
export function writeToolOutput(label: string | undefined, content: string): string {
  const key = `${label}::${hash('sha256', content)}`
  const known = savedPaths.get(key)
  if (known && fs.existsSync(known)) return known

  const path = createToolOutput(label, content)
  if (savedPaths.size > MAX_REMEMBERED) savedPaths.clear()
  savedPaths.set(key, path)
  return path
}

/** The same, but always a new file, to which the caller may add. */
export function createToolOutput(label: string | undefined, content = ''): string {
  const path = join(getToolOutputsDir(), newFileName(label))
  try {
    fs.writeFileSync(path, content, { flag: 'wx', mode: 0o600 })
    return path
  } catch {
    return ''
  }
}

/** The text itself when it fits; else both of its ends, because the verdict of a log stands last. */
export function truncateToolOutput(text: string, maxChars: number, label?: string): string {
  if (text.length <= maxChars) return text
  const headChars = Math.ceil(maxChars / 2)
  const note = noteInCut(text) ?? saveInFull(text, label)
  const cut = `${cutText(text, headChars)}\n${note}\n${cutTextFromEnd(text, maxChars - headChars)}`
  if (cutLengths.size > MAX_REMEMBERED) cutLengths.clear()
  // A later cut of the same may start from the first again.
  if (!cutLengths.has(note)) cutLengths.set(note, cut.length)
  return cut
}

const noteInCut = (text: string): string | undefined =>
  [...cutLengths.keys()].find(
    (note) => text.length <= cutLengths.get(note)! + MAX_AROUND_CUT && text.includes(note),
  )

/** Saves a text that the model gets only a part of, and gives the line that tells it so. */
export function saveInFull(text: string, label?: string): string {
  const path = writeToolOutput(label, text)
  return path
    ? agentText('output.cut', { total: text.length, path })
    : `... (truncated, ${text.length} total chars)`
}

/** Whether the path is the folder of saved outputs or lies inside it. */
export function isManagedOutputPath(path: string): boolean {
  return within(outputsFolder(), resolve(path))
}

/** Deletes the folder's files that are older than `maxAgeMs`; folders inside it stay. */
export function cleanupToolOutputs(maxAgeMs = DAY_MS): void {
  for (const path of listSavedFiles()) {
    try {
      if (Date.now() - fs.statSync(path).mtimeMs > maxAgeMs) fs.unlinkSync(path)
    } catch {
      // in use or already gone: the next start tries again
    }
  }
}

function outputsFolder(): string {
  return join(getUserDataPath(), 'tool-outputs')
}

function listSavedFiles(): string[] {
  try {
    const entries = fs.readdirSync(outputsFolder(), { withFileTypes: true })
    return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
  } catch {
    return [] // nothing was ever saved
  }
}

function newFileName(label: string | undefined): string {
  const random = randomInt(36 ** 5, 36 ** 6).toString(36)
  const safeLabel = (label || 'out').replace(/[^\w-]/g, '_').slice(0, MAX_LABEL_CHARS)
  return `${Date.now().toString(36)}_${random}_${safeLabel}.txt`
}
