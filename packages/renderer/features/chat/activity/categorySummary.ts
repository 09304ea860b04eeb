/** The heading of a group of steps, such as "Read files and searched code". */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Language } from '@larkspan/core/i18n/lookup.ts'
import { type ToolGroup, toolGroup } from './toolLooks.ts'

const MAX_PHRASES = 3

/** Names the categories of the tools, the most frequent first. */
export function categorySummary(tools: readonly string[], isRunning: boolean, language: Language): string {
  const groups: (ToolGroup | 'none')[] = [...Map.groupBy(tools, toolGroup)]
    .sort(([, a], [, b]) => b.length - a.length)
    .map(([group]) => group)
  if (groups.length === 0) groups.push('none')
  const phrases = groups
    .slice(0, MAX_PHRASES)
    .map((group) => tApp(`ai.category.${group}.${isRunning ? 'running' : 'done'}`, language))
  return (language === 'zh-CN' ? joinChinese : joinEnglish)(phrases, groups.length > MAX_PHRASES)
}

function joinEnglish(phrases: string[], hasMore: boolean): string {
  const text = phrases.join(phrases.length === 2 ? ' and ' : ', ') + (hasMore ? ', etc.' : '')
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** Two phrases in the same tense say it once. */
function joinChinese(phrases: string[], hasMore: boolean): string {
  const tense = ['已', '正在'].find((word) => phrases.every((phrase) => phrase.startsWith(word)))
  if (tense && phrases.length === 2) return `${phrases[0]}并${phrases[1]!.slice(tense.length)}`
  return phrases.join('，') + (hasMore ? '等' : '')
}
