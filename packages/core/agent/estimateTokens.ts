/** Token counts guessed from the kinds of characters: the real count is known only after a call. */
import type { ChatMessage, ToolDef } from '../types/chat.ts'

const TOKENS_PER_MESSAGE = 4
const MAX_ARGUMENT_CHARS = 200_000

const [FREE, WORD, OTHER, CJK] = [0, 1, 2, 3]

/** The kind of each UTF-16 code unit. A table, because a history has millions of them. */
let kinds: Uint8Array | undefined

/** A history is counted several times in every turn, and hardly any of its messages is new. */
const counted = new WeakMap<ChatMessage, { texts: string[]; tokens: number }>()

/** A Chinese character is one token, four word characters are one, two of anything else are one; blanks are free. */
export function estimateTokens(text: string): number {
  const table = (kinds ??= tabulateKinds())
  let [word, other, cjk] = [0, 0, 0]
  for (let index = 0; index < text.length; index++) {
    const kind = table[text.charCodeAt(index)]
    if (kind === WORD) word++
    else if (kind === OTHER) other++
    else if (kind === CJK) cjk++
  }
  return cjk + Math.ceil(word / 4) + Math.ceil(other / 2)
}

export function estimateMessages(messages: readonly ChatMessage[] = []): number {
  return messages.reduce((sum, message) => sum + estimateMessage(message), 0)
}

export function estimateMessage(message: ChatMessage): number {
  const { content, tool_calls = [], reasoning_content } = message
  let callArguments = ''
  for (const call of tool_calls) {
    if (callArguments.length <= MAX_ARGUMENT_CHARS) callArguments += call.function.arguments
  }
  const texts = [content ?? '', callArguments, reasoning_content ?? '']
  const known = counted.get(message)
  if (known?.texts.every((text, index) => text === texts[index])) return known.tokens
  const tokens = texts.reduce((sum, text) => sum + estimateTokens(text), TOKENS_PER_MESSAGE)
  counted.set(message, { texts, tokens })
  return tokens
}

/** One tool, as it travels in a request. */
export function estimateToolTokens({ name, description, parameters }: ToolDef): number {
  return estimateTokens(JSON.stringify({ type: 'function', function: { name, description, parameters } }))
}

export function estimateTools(tools: readonly ToolDef[] = []): number {
  return tools.reduce((sum, tool) => sum + estimateToolTokens(tool), 0)
}

function tabulateKinds(): Uint8Array {
  const table = new Uint8Array(0x10000).fill(OTHER).fill(CJK, 0x4e00, 0xa000)
  // The second half of a pair is free, so that an emoji counts once.
  table.fill(FREE, 0xdc00, 0xe000)
  table[0xfeff] = FREE
  for (let unit = 0; unit <= 0x3000; unit++) {
    const character = String.fromCharCode(unit)
    if (/\w/.test(character)) table[unit] = WORD
    else if (/\s/.test(character)) table[unit] = FREE
  }
  return table
}
