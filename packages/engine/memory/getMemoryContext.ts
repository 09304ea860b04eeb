/** The MEMORY block of the system prompt: a few memories, those first that the user's message is about. */
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { MemoryEntry } from '@larkspan/core/types/memory.ts'
import { cachedMemories } from './memoryStore.ts'

export const MAX_MEMORY_CHARS = 4000
const MAX_MEMORY_ENTRIES = 6
const MAX_KEYWORDS = 200

/** Chinese has no blanks between words, so each two characters in a row count as one. Punctuation ends a run. */
const CJK_PAIR = /(?=([\u2E80-\u2FFF\u3040-\uFEFF\uFFF0-\uFFFF]{2}))/g

/**
 * Plain text that the caller must frame as untrusted; empty when there is nothing to show. `messages` are the user's, the
 * newest first.
 */
export function getMemoryContext(maxChars = MAX_MEMORY_CHARS, messages: readonly string[] = []): string {
  const memories = cachedMemories()
  if (memories.length === 0) return ''
  return buildMemoryBlock(messages[0]?.trim() ? rankFor(messages, memories) : memories, maxChars)
}

/** By the first of the messages that is about any of them: "Yes, go ahead" is about what was said before. */
function rankFor(messages: readonly string[], memories: readonly MemoryEntry[]): MemoryEntry[] {
  const texts = memories.map((memory) => ({
    memory,
    text: `${memory.title} ${memory.description} ${memory.content}`.toLowerCase(),
  }))
  for (const message of messages) {
    const keywords = extractMemoryKeywords(message)
    const scored = texts.map(({ memory, text }) => ({
      memory,
      score: keywords.filter((keyword) => text.includes(keyword)).length,
    }))
    if (scored.some(({ score }) => score > 0))
      return scored.sort((a, b) => b.score - a.score).map(({ memory }) => memory)
  }
  // Facts about some past project are noise beside a greeting.
  return memories.filter(({ type }) => type !== 'project')
}

/** Words first. Reads no further than it must: a chat may hold many long logs. */
function extractMemoryKeywords(message: string): string[] {
  const text = message.toLowerCase()
  const keywords = new Set<string>()
  for (const pattern of [/\w{3,}/g, CJK_PAIR])
    for (const [word, pair = word] of text.matchAll(pattern))
      if (keywords.add(pair).size === MAX_KEYWORDS) return [...keywords]
  return [...keywords]
}

function buildMemoryBlock(memories: readonly MemoryEntry[], budget: number): string {
  const wanted = memories.filter(({ content }) => content)
  const pieces: string[] = []
  let left = budget
  for (const { title, type, content } of wanted.slice(0, MAX_MEMORY_ENTRIES)) {
    if (left <= 0) break
    const piece = `### ${title}（${type}）\n${content}`
    pieces.push(cutText(piece, left))
    left -= piece.length
  }
  if (pieces.length === 0) return ''
  const hidden = wanted.length - pieces.length
  const remarks = (left < 0 ? '（内容截断）' : '') + (hidden > 0 ? `（${hidden} 条未展示）` : '')
  const note = remarks && `\n[记忆已部分省略${remarks}，完整列表可用 list_memories 检索，传 name 可读全文]`
  return `## MEMORY（用户长期记忆，由 remember/forget 维护）\n${pieces.join('\n\n')}${note}`
}
