/**
 * Asked a question, or to go on with its work, the model rightly tells of the calls of earlier turns. What it is ordered it
 * must do now.
 */
import { ordersNothing } from '@larkspan/core/agent/onlyAsks.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import type { AgentRunnerOptions } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import { lastUserContent } from '../turn/lastUserContent.ts'
import { checkHallucination } from './checkHallucination.ts'

export function claimsCheckFor(messages: readonly ChatMessage[]): AgentRunnerOptions['checkHallucination'] {
  const earlier =
    messages.at(-1)?.goesOn || ordersNothing(lastUserContent(messages))
      ? messages.flatMap(({ tool_calls = [] }) => tool_calls.map((call) => call.function.name))
      : []
  return (text, calledTools) => checkHallucination(text, new Set([...earlier, ...calledTools]))
}
