/** Thinking levels are stored under "<provider>-<model>". Older settings also used ids and retired models as keys. */

import { thinkingKey } from '@larkspan/core/models/thinking.ts'
import type { CustomModel, ThinkingLevel } from '@larkspan/core/types/provider.ts'

/** Where two have one successor, the first wins. */
const SUCCESSORS = {
  'deepseek-deepseek-v4-flash': 'deepseek-deepseek-flash',
  'minimax-MiniMax-M2.5': 'minimax-MiniMax-M3.1-Flash',
  'minimax-MiniMax-M2.7': 'minimax-MiniMax-M3.1-Flash',
}

/** The levels under today's keys, or nothing when they need no change. A level under today's key is never replaced. */
export function migrateThinkingLevels(
  stored: Record<string, ThinkingLevel>,
  models: CustomModel[],
): Record<string, ThinkingLevel> | undefined {
  const levels = { ...stored }
  let hasChanged = false

  function move(from: string, to: string | undefined) {
    const level = levels[from]
    if (!level) return
    if (to) levels[to] ??= level
    delete levels[from]
    hasChanged = true
  }

  for (const id of Object.keys(stored).filter((key) => key.startsWith('custom_'))) {
    const { provider, model } = models.find((custom) => custom.id === id) ?? {}
    move(id, provider && model ? thinkingKey(provider, model) : undefined)
  }
  for (const [retired, successor] of Object.entries(SUCCESSORS)) move(retired, successor)
  return hasChanged ? levels : undefined
}
