/** Gives the chat index what it has not seen happen: the log of earlier versions, and saved chats that it lacks. */
import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { isScheduledSessionId } from '@larkspan/core/agent/sessionIds.ts'
import { fieldsOf, firstText, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { listNames } from '@larkspan/system/lookAround.ts'
import type { IndexedMessage } from '../protocol.ts'
import type { ChatIndex } from './ChatIndex.ts'

/** Each transaction leaves the full-text table one more part to merge. */
const CHATS_AT_ONCE = 50

/** What fails is logged, and tried again at the next start. */
export function importOldChats(index: ChatIndex, dataFolder: string): void {
  try {
    index.once('jsonl_migrated', () => migrateFromJsonl(index, join(dataFolder, 'session-index.jsonl')))
  } catch (error) {
    console.warn('[session-query] jsonl 迁移失败（跳过）:', errorText(error))
  }
  const folder = join(dataFolder, 'chat-sessions')
  const isMissing = (name: string) =>
    /(?<!\.tmp)\.json$/.test(name) &&
    // The chats of scheduled runs would bury what a search is for.
    !isScheduledSessionId(name) &&
    // A file is named after its chat, so most need not be read.
    !index.hasSession(basename(name, '.json'))
  const missing = listNames(folder).filter(isMissing)
  for (let start = 0; start < missing.length; start += CHATS_AT_ONCE) {
    const names = missing.slice(start, start + CHATS_AT_ONCE)
    try {
      index.add(names.flatMap((name) => messagesIn(folder, name, index)))
    } catch (error) {
      console.warn('[session-query] 历史会话回填失败:', errorText(error))
    }
  }
}

function migrateFromJsonl(index: ChatIndex, path: string): void {
  if (!existsSync(path)) return
  const entries = readFileSync(path, 'utf8').split('\n').map(parseJson).map(fieldsOf)
  index.add(
    entries.map(({ sessionId, projectPath, role, content, ts }) => ({
      sessionId: firstText(sessionId),
      projectPath: firstText(projectPath),
      role: firstText(role),
      content: firstText(content),
      ts: Number(ts) || Date.now(),
    })),
  )
}

/** None for a chat that the index has under another name, and for a file that cannot be read. */
function messagesIn(folder: string, name: string, index: ChatIndex): IndexedMessage[] {
  try {
    const chat = fieldsOf(JSON.parse(readFileSync(join(folder, name), 'utf8')))
    const [sessionId, projectPath] = [firstText(chat.id), firstText(chat.projectPath)]
    if (!sessionId || index.hasSession(sessionId)) return []
    const savedAt = Number(chat.timestamp) || Date.now()
    return listOf(chat.messages)
      .map(fieldsOf)
      .flatMap(({ id, role, content }, place) =>
        role === 'user' || role === 'assistant'
          ? {
              sessionId,
              projectPath,
              role,
              content: firstText(content),
              ts: savedAt + place,
              messageId: firstText(id),
            }
          : [],
      )
  } catch (error) {
    console.warn('[session-query] 历史会话回填失败:', name, errorText(error))
    return []
  }
}
