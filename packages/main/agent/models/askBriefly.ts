/** One question to a model, without tools and with little thinking. It throws when the call fails or takes too long. */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import type { CreditsUpdate } from '@larkspan/core/types/account.ts'
import type { ChatMessage, StreamChunk } from '@larkspan/core/types/chat.ts'
import type { TurnModel } from './TurnModel.ts'

export interface BriefQuestion {
  messages: ChatMessage[]
  /** Where something else waits for the answer. */
  timeoutMs?: number
  signal?: AbortSignal
  onCredits?(credits: CreditsUpdate): void
}

export async function askBriefly(
  model: TurnModel,
  { messages, timeoutMs, signal, onCredits }: BriefQuestion,
): Promise<string> {
  const timeUp = timeoutMs ? AbortSignal.timeout(timeoutMs) : undefined
  const isCancelled = () => timeUp?.aborted || signal?.aborted === true
  const onChunk = ({ credits }: StreamChunk) => credits && onCredits?.(credits)
  try {
    const { content } = await model.call({ messages, tools: [], thinkingLevel: 'fast', onChunk, isCancelled })
    return content?.trim() ?? ''
  } catch (cause) {
    throw timeUp?.aborted ? new Error(agentText('model.timedOut'), { cause }) : cause
  }
}
