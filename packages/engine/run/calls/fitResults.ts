/** What the model gets of results that are too much for its window together: each its share, and the way to the rest. */
import { estimateMessages, estimateTokens } from '@larkspan/core/agent/estimateTokens.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { truncateToolOutput } from '../../results/toolOutput.ts'
import type { Run } from '../Run.ts'
import { PRESSURE_SHARE, usedShare } from '../windowUse.ts'
import type { ToolResult } from './dispatchToolCalls.ts'

const MIN_SHARE_TOKENS = 250
/** Filled to the brim, the window would have to be emptied with the very next answer. */
const FILLED_SHARE = 0.6
const NUMBERED_LINES = /^(?:\d+→[^\n]*(?:\n|$))+/
/** Where the page itself has told to read on, the lines between would be left out. */
const NEXT_PAGE = /^.*\boffset=\d+, limit=\d+.*\n?/

/** One text for each result. What came before them can give way until they have half of the room. */
export function fitResults(run: Run, results: ToolResult[]): string[] {
  const { msgs, request, maxContextTokens } = run
  const texts = results.map(({ text }) => text)
  const sizes = texts.map(sizeOf)
  const used = usedShare(run) * maxContextTokens
  const total = sizes.reduce((sum, size) => sum + size, used)
  if (!maxContextTokens || total <= maxContextTokens * PRESSURE_SHARE) return texts
  const work = msgs.filter(({ role }) => role !== 'system')
  const fixed = used - estimateMessages(work) + estimateTokens(request?.text ?? '')
  const room = Math.max(maxContextTokens * FILLED_SHARE - used, (maxContextTokens - fixed) / 2)
  const share = Math.max(MIN_SHARE_TOKENS, shareOf(room, sizes))
  return texts.map((text, index) => cutToShare(text, share, results[index]!.call.name))
}

/** To many models each digit is a token of its own, and a log of measurements has little else. */
const sizeOf = (text: string) => Math.max(estimateTokens(text), text.replace(/\D+/g, '').length)

/** What small texts leave over goes to the large ones. */
function shareOf(room: number, sizes: number[]): number {
  let left = room
  for (const [index, size] of sizes.toSorted((one, other) => one - other).entries()) {
    const share = left / (sizes.length - index)
    if (size > share) return share
    left -= size
  }
  return Infinity
}

function cutToShare(text: string, maxTokens: number, tool: string): string {
  const tokens = sizeOf(text)
  if (tokens <= maxTokens) return text
  const maxChars = Math.floor((text.length * maxTokens) / tokens)
  const [lines = ''] = NUMBERED_LINES.exec(text) ?? []
  const notes = text.slice(lines.length).replace(NEXT_PAGE, '')
  const shown = cutText(lines, Math.max(0, maxChars - notes.length)).replace(/[^\n]*$/, '')
  const last = Number(/(?:^|\n)(\d+)→[^\n]*\n$/.exec(shown)?.[1])
  if (!last) return truncateToolOutput(text, maxChars, tool)
  return `${shown}${agentText('output.readOn', { next: last + 1, limit: shown.split('\n').length - 1 })}\n${notes}`
}
