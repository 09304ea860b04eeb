/** The file that each chat has besides its rows in the session store, and that stands in when the store fails. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { activePlan, agentMode, savedMessage } from '@larkspan/core/agent/messageChecks.ts'
import { SESSION_ID_RE } from '@larkspan/core/agent/sessionIds.ts'
import { fields, number, orElse, soundEntries, text } from '@larkspan/core/json/checks.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { ChatSessionRecord } from '@larkspan/core/types/conversation.ts'
import { goneFileOf } from '@larkspan/engine/changes/turnsFile.ts'
import { listNames, textOf } from '@larkspan/system/lookAround.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { setAside } from '../../base/damagedFiles.ts'
import { getUserDataPath } from '../../base/folders.ts'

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

/** Both throw for an id that could name another place. */
export const sessionFilePath = (id: string): string => join(sessionsFolder(), fileNameOf(id))
export const turnsFilePath = (id: string): string => join(turnsFolder(), fileNameOf(id))

/** With those that were damaged and set aside. */
export function turnsFilesOf(id: string): string[] {
  const names = listNames(turnsFolder()).filter((name) => name.startsWith(fileNameOf(id)))
  return [goneFileOf(turnsFilePath(id)), ...names.map((name) => join(turnsFolder(), name))]
}

export function writeSessionFile(record: ChatSessionRecord): void {
  const { id, title, messages, mode, modelId, projectPath, projectType, plan, timestamp } = record
  writeStoredJson(sessionFilePath(id), {
    id,
    title,
    messages,
    mode,
    modelId,
    projectPath,
    projectType,
    plan,
    timestamp,
  })
}

/** Nothing when it is missing or damaged. */
export function readSessionFile(id: string): ChatSessionRecord | undefined {
  const document = readJson(sessionFilePath(id))
  return document === undefined
    ? undefined
    : orElse((value) => ({ id, ...savedFields(value) }), undefined)(document)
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

function fileNameOf(id: string): string {
  if (!SESSION_ID_RE.test(id)) throw new Error('Invalid sessionId')
  return `${id}.json`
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
