/** The texts of files that each chat knows, as digests by path: from request to request, and after a restart. */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { asText } from '@larkspan/core/json/coerce.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { errorText } from '@larkspan/core/result.ts'
import { jsonOf } from '@larkspan/system/lookAround.ts'
import { writeStoredJson } from '@larkspan/system/writeStoredFile.ts'
import { sessionFileName, sessionsFolder } from './sessionFiles.ts'

const MAX_FILES = 1000

export function readKnownTexts(sessionId: string): Map<string, string> {
  const document = jsonOf(fileOf(sessionId))
  const entries = isRecord(document) ? Object.entries(document) : []
  return new Map(entries.map(([path, digest]) => [path, asText(digest)]))
}

/** Never throws: without it the agent only reads a file less often than it should. */
export function keepKnownTexts(sessionId: string, texts: Map<string, string>): void {
  if (texts.size === 0) return
  try {
    writeStoredJson(fileOf(sessionId), Object.fromEntries([...texts].slice(-MAX_FILES)))
  } catch (error) {
    console.warn('[Sessions] The texts that the chat knows are not saved:', errorText(error))
  }
}

export const forgetKnownTexts = (sessionId: string): void => rmSync(fileOf(sessionId), { force: true })

const fileOf = (sessionId: string) => join(sessionsFolder(), 'known', sessionFileName(sessionId))
