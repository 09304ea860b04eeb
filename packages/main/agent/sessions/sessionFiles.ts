/** The file that each chat has besides its rows in the session store, and that stands in when the store fails. */
import { closeSync, fstatSync, openSync, readFileSync, readSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { activePlan, agentMode, savedMessage } from '@larkspan/core/agent/messageChecks.ts'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import { fields, number, orElse, soundEntries, text } from '@larkspan/core/json/checks.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { ChatSessionRecord } from '@larkspan/core/types/conversation.ts'
import { goneFileOf } from '@larkspan/engine/changes/turnsFile.ts'
import { listNames, textOf } from '@larkspan/system/lookAround.ts'
import { writeStoredJson, writeStoredPieces } from '@larkspan/system/writeStoredFile.ts'
import { setAside } from '../../base/damagedFiles.ts'
import { getUserDataPath } from '../../base/folders.ts'

const END_BYTES = 64

const savedFields = fields({
  title: orElse(text, ''),
  messages: soundEntries(savedMessage),
  mode: orElse(agentMode, undefined),
  modelId: orElse(text, undefined),
  projectPath: orElse(text, null),
  projectType: orElse(text, null),
  plan: orElse(activePlan, null),
  timestamp: orElse(number, 0),
})

export const sessionsFolder = (): string => join(getUserDataPath(), 'chat-sessions')
/** Where the tracker keeps what each session's turns did to the files. */
export const turnsFolder = (): string => join(sessionsFolder(), 'turns')

export const sessionFilePath = (id: string): string => join(sessionsFolder(), sessionFileName(id))
export const turnsFilePath = (id: string): string => join(turnsFolder(), sessionFileName(id))

/** With those that were damaged and set aside. */
export function turnsFilesOf(id: string): string[] {
  const names = listNames(turnsFolder()).filter((name) => name.startsWith(sessionFileName(id)))
  return [goneFileOf(turnsFilePath(id)), ...names.map((name) => join(turnsFolder(), name))]
}

/** The latest write of each file that is still under way. What happens to the file in the meantime takes its place. */
const underWay = new Map<string, symbol>()

export function writeSessionFile(record: ChatSessionRecord): void {
  underWay.delete(record.id)
  writeStoredJson(sessionFilePath(record.id), fieldsFor(record))
}

/** While the program goes on: a long chat has many megabytes. */
export async function writeSessionFileAside(record: ChatSessionRecord): Promise<void> {
  const { id } = record
  const write = Symbol(id)
  underWay.set(id, write)
  const isLatest = () => underWay.get(id) === write
  try {
    await writeStoredPieces(sessionFilePath(id), piecesOf(record), isLatest)
  } finally {
    if (isLatest()) underWay.delete(id)
  }
}

export function removeSessionFile(id: string): void {
  underWay.delete(id)
  rmSync(sessionFilePath(id), { force: true })
}

/** Nothing when it is missing or damaged. */
export function readSessionFile(id: string): ChatSessionRecord | undefined {
  const document = readJson(sessionFilePath(id))
  return document === undefined
    ? undefined
    : orElse((value) => ({ id, ...savedFields(value) }), undefined)(document)
}

/** The file, if it holds a later save than this one. Mostly its end tells: the whole can have many megabytes. */
export function readNewerFile(id: string, savedAt: number): ChatSessionRecord | undefined {
  const written = /\n {2}"timestamp": (\d+)\n\}\n$/.exec(endOf(sessionFilePath(id)))?.[1]
  if (Number(written) <= savedAt) return undefined
  const file = readSessionFile(id)
  return file && file.timestamp > savedAt ? file : undefined
}

/** A damaged file is set aside, or the next turn would be written over it. */
export function readTurnsFile(id: string): unknown {
  const path = turnsFilePath(id)
  const text = textOf(path, Infinity)
  const turns = parseJson(text ?? '')
  if (text !== undefined && turns === undefined) setAside(path, 'undo', 'no JSON')
  return turns
}

export function listSessionFileIds(): string[] {
  const names = listNames(sessionsFolder())
  return names.flatMap((name) => /^(.*)\.json$/.exec(name)?.[1] ?? []).filter((id) => SESSION_ID_RE.test(id))
}

/** The time last, where `readNewerFile` looks for it. */
function fieldsFor({
  id,
  title,
  messages,
  mode,
  modelId,
  projectPath,
  projectType,
  plan,
  timestamp,
}: ChatSessionRecord) {
  return { id, title, messages, mode, modelId, projectPath, projectType, plan, timestamp }
}

/** The same JSON, with the messages first. */
function* piecesOf(record: ChatSessionRecord): Generator<string> {
  const { messages, ...others } = fieldsFor(record)
  let opening = '{\n  "messages": ['
  for (const message of messages) {
    yield `${opening}\n    ${JSON.stringify(message, null, 2).replaceAll('\n', '\n    ')}`
    opening = ','
  }
  yield `${messages.length > 0 ? '\n  ' : opening}],${JSON.stringify(others, null, 2).slice(1)}\n`
}

/** Throws for an id that could name another place. */
export function sessionFileName(id: string): string {
  if (!SESSION_ID_RE.test(id)) throw new Error('Invalid sessionId')
  return `${id}.json`
}

function endOf(path: string): string {
  const end = Buffer.alloc(END_BYTES)
  try {
    const file = openSync(path, 'r')
    try {
      const read = readSync(file, end, { position: Math.max(0, fstatSync(file).size - END_BYTES) })
      return end.toString('utf8', 0, read)
    } finally {
      closeSync(file)
    }
  } catch {
    return ''
  }
}

function readJson(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn(`[Sessions] ${path} is unreadable:`, errorText(error))
    return undefined
  }
}
