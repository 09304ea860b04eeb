/** The thinking level of a turn: the one saved for the model, else one that only rises while a session lasts. */
import {
  nextThinkingLevel,
  resolveThinkingLevel,
  suggestThinkingLevel,
} from '@larkspan/core/models/thinking.ts'
import type { ThinkingLevel } from '@larkspan/core/types/provider.ts'
import { getExtra } from '../../base/settings/store.ts'

const MAX_SESSIONS = 500

const adaptiveLevels = new Map<string, ThinkingLevel>()

export function effectiveThinkingLevel(
  sessionId: string,
  type: string,
  model: string,
  lastUserText: string,
): ThinkingLevel {
  const saved = resolveThinkingLevel(getExtra('thinkingLevels'), type, model, '')
  const level = nextThinkingLevel(adaptiveLevels.get(sessionId), saved, suggestThinkingLevel(lastUserText))
  if (saved) adaptiveLevels.delete(sessionId)
  else adaptiveLevels.set(sessionId, level)
  if (adaptiveLevels.size > MAX_SESSIONS) adaptiveLevels.clear()
  return level
}
