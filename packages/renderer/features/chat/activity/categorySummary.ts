/** The heading of a group of steps, such as "Read files and searched code". */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Language } from '@larkspan/core/i18n/lookup.ts'
import { withoutPluginPrefix } from './toolNames.ts'

type Category = [tools: RegExp, running: AppTextKey, done: AppTextKey]

const MAX_PHRASES = 3

/** The first that fits a tool is its own. */
const CATEGORIES: Category[] = [
  [/^(read_file|list_files)$/, 'ai.category.read.running', 'ai.category.read.done'],
  [/^(search_files|find_files|code_symbols)$|^lsp_/, 'ai.category.search.running', 'ai.category.search.done'],
  [/^(write_file|add_file)$/, 'ai.category.write.running', 'ai.category.write.done'],
  [/^(edit_file|apply_patch)$/, 'ai.category.edit.running', 'ai.category.edit.done'],
  [/^(terminal|run_test)$|^terminal_/, 'ai.category.commands.running', 'ai.category.commands.done'],
  [/^(web_search|web_fetch)$/, 'ai.category.web.running', 'ai.category.web.done'],
  [/^read_image$/, 'ai.category.image.running', 'ai.category.image.done'],
  [/^task$|^subagent/, 'ai.category.subagents.running', 'ai.category.subagents.done'],
  [/^(todo_write|submit_plan)$|_goal$/, 'ai.category.plan.running', 'ai.category.plan.done'],
  [/^/, 'ai.category.tools.running', 'ai.category.tools.done'],
]

/** Names the categories of the tools, the most frequent first. */
export function categorySummary(tools: readonly string[], isRunning: boolean, language: Language): string {
  const byCategory = Map.groupBy(
    tools,
    (tool) => CATEGORIES.find(([names]) => names.test(withoutPluginPrefix(tool)))!,
  )
  const keys = [...byCategory]
    .sort(([, a], [, b]) => b.length - a.length)
    .map(([[, running, done]]) => (isRunning ? running : done))
  if (keys.length === 0) keys.push(isRunning ? 'ai.category.none.running' : 'ai.category.none.done')
  const phrases = keys.slice(0, MAX_PHRASES).map((key) => tApp(key, language))
  return (language === 'zh-CN' ? joinChinese : joinEnglish)(phrases, keys.length > MAX_PHRASES)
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
