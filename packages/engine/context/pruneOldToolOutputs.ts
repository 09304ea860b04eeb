/** Shortening long tool outputs that the model no longer works with to their head and tail. */

import { estimateMessage } from '@larkspan/core/agent/estimateTokens.ts'
import { toolsThat } from '@larkspan/core/agent/toolFacts.ts'
import { cutText, cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'

export const PRUNE_PROTECT_TURNS = 3
const ALWAYS_PROTECTED_MESSAGES = 4
const KEPT_END_CHARS = 150

const OTHER_HOSTS_LISTINGS = ['grep', 'search', 'glob', 'bash', 'execute', 'run']
const TOOL_VALUE_TIERS = [
  // What the user has answered stays whole, like their messages.
  { maxChars: Infinity, tools: ['ask_user'] },
  { maxChars: 4000, tools: toolsThat(({ remembered }) => remembered === 'long') },
  {
    maxChars: 400,
    tools: [...toolsThat(({ remembered }) => remembered === 'briefly'), ...OTHER_HOSTS_LISTINGS],
  },
]
const DEFAULT_MAX_CHARS = 1500

/**
 * Protects the last `protectTokens` tokens, or, when that is 0, the last `protectTurns` turns of the user. Count and
 * order never change; when nothing is shortened, the very same list comes back.
 */
export function pruneOldToolOutputs(
  messages: ChatMessage[],
  protectTurns: number,
  protectTokens = 0,
): ChatMessage[] {
  const zoneStart =
    protectTokens > 0 ? startOfLastTokens(messages, protectTokens) : startOfLastTurns(messages, protectTurns)
  const toolNames = new Map<string | undefined, string>()
  const pruned = messages.map((message, index) => {
    if (index >= zoneStart) return message
    for (const call of message.tool_calls ?? []) toolNames.set(call.id, call.function.name)
    const { role, content, compacted, tool_call_id } = message
    if (role !== 'tool' || !content || compacted) return message

    const isInOlderHalf = index < Math.floor(zoneStart / 2)
    const limit = maxCharsOf(toolNames.get(tool_call_id)) / (isInOlderHalf ? 2 : 1)
    if (content.length <= limit) return message
    return { ...message, content: headAndTail(content), compacted: true, _fullContent: content }
  })
  return pruned.some((message, index) => message !== messages[index]) ? pruned : messages
}

/** The position of the user's message with which the last `turns` turns begin; 0 when there are fewer. */
export function startOfLastTurns(messages: readonly { role: string }[], turns: number): number {
  const starts = messages.flatMap(({ role }, index) => (role === 'user' ? index : []))
  return starts.at(-Math.max(1, turns)) ?? 0
}

/**
 * The position at which the last `tokens` tokens begin, but never within the last four messages, nor behind the newest
 * answer: the model has yet to see the results of its calls.
 */
export function startOfLastTokens(messages: ChatMessage[], tokens: number): number {
  let start = messages.length
  for (let sum = 0; sum < tokens && start > 0; ) sum += estimateMessage(messages[--start]!)
  const newestAnswer = messages.findLastIndex(({ role }) => role === 'assistant')
  return Math.min(start, messages.length - ALWAYS_PROTECTED_MESSAGES, Math.max(0, newestAnswer))
}

function maxCharsOf(toolName = ''): number {
  return TOOL_VALUE_TIERS.find(({ tools }) => tools.includes(toolName))?.maxChars ?? DEFAULT_MAX_CHARS
}

function headAndTail(content: string): string {
  const head = cutText(content, KEPT_END_CHARS)
  const marker = `[旧工具结果已省略，原文 ${content.length} 字符]`
  if (content.length <= 2 * KEPT_END_CHARS) return `${head} ${marker}`
  return `${head}\n…${marker}…\n${cutTextFromEnd(content, KEPT_END_CHARS)}`
}
