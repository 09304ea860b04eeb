/** Guesses the identifiers that a task in Chinese is about, so that the code index can be asked for them. */
import { errorText } from '@larkspan/core/result.ts'
import { cutMiddle } from '@larkspan/core/text/cutText.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import { getExtra } from '../../base/settings/store.ts'
import { askBriefly, type BriefQuestion } from './askBriefly.ts'
import type { TurnModel } from './TurnModel.ts'

/** The turn waits for it. */
const TIMEOUT_MS = 8000
const CACHE_SIZE = 50
/** Longer is only what was pasted. */
const MAX_TASK_CHARS = 4000
const ROLE = 'You extract English code symbol candidates from a development task.'
const INSTRUCTION =
  '从以下开发任务中提取可能相关的代码符号名（英文标识符），仅输出逗号分隔的符号名列表，不要解释。'

const cache = new Map<string, string[]>()

/** Never fails: without an answer there are no guesses. */
export async function translateTaskToSymbols(
  model: TurnModel,
  task: string,
  options: Pick<BriefQuestion, 'signal' | 'onCredits'>,
): Promise<string[]> {
  if (!getExtra('symbolTranslate')) return []
  const shortTask = cutMiddle(task, MAX_TASK_CHARS)
  const key = `${model.type}::${shortTask}`
  const known = cache.get(key)
  if (known) return known
  const messages: ChatMessage[] = [
    { role: 'system', content: ROLE },
    { role: 'user', content: `${INSTRUCTION}\n任务：${shortTask}` },
  ]
  try {
    const answer = await askBriefly(model, { ...options, messages, timeoutMs: TIMEOUT_MS })
    const symbols = answer.split(/[,，\s]+/).filter(Boolean)
    if (cache.size >= CACHE_SIZE) cache.clear()
    cache.set(key, symbols)
    return symbols
  } catch (error) {
    console.warn('[Agent] The task was not translated into symbols:', errorText(error))
    return []
  }
}
