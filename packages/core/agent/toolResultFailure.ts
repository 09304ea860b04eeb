/**
 * Judges a tool's result by its words, where nothing else is known of it: the results of plugins that give only a text,
 * and the steps of sessions that were stored without it. Our own tools and MCP servers say themselves whether they have
 * failed.
 */

import { COMMAND_TOOLS, isToolName, toolsThat } from './toolFacts.ts'

/** What stored sessions hold for a call that the user refused. */
const USER_REJECTION = '操作已被用户拒绝。'

/** Longer names that begin like these count too. */
const CONTENT_READERS = toolsThat(({ quotes }) => quotes)
const VERIFICATION_NAME =
  /_(?:compile|build|test|upload|flash|run|verify)$|^(?:compile|build|test|upload|flash|run|verify)_/i

const ERROR_OPENING = /^(?:error(?: (?:searching|selecting|(?:un)?installing) \w+)?\s*:|failed)/i
const FAILED_COMMAND = /^(?:cmd|compile|build|test|upload|flash) failed\b/i
const FAILED_HTTP = /^HTTP [45]\d\d\b/
const ESCALATION_NOTE = /^\[系统提示\]\s*工具\s+\S+\s+已连续失败|已自动重试一次仍失败/
const FAILED_VERIFICATION =
  /(?:编译|构建|烧录|上传|测试|运行)\s*(?:失败|出错)|(?:compilation|build|test|upload) failed|\bfailure\b|\b[1-9]\d*\s+(?:failed|failures?)\b/i

const MAX_JSON_CHARS = 65_536
const VERDICT_CHARS = 240

/** Whether the result is a failure. Finding nothing is a success; without `toolName` no rule of a single tool applies. */
export function isFailedToolResultText(result: unknown, toolName = ''): boolean {
  const text = String(result ?? '').trim()
  if (ERROR_OPENING.test(text) || text === USER_REJECTION || ESCALATION_NOTE.test(text)) return true
  const soundsFailed = FAILED_COMMAND.test(text) || FAILED_HTTP.test(text)
  const isContent = CONTENT_READERS.some((name) => toolName.startsWith(name))
  if (!isContent && (soundsFailed || isJsonFailure(text))) return true
  return isVerificationTool(toolName) && FAILED_VERIFICATION.test(text.slice(0, VERDICT_CHARS))
}

/** Whether a success of this tool means that something was built, run or tested. Only other people's are known by name. */
export function isVerificationTool(toolName = ''): boolean {
  return COMMAND_TOOLS.includes(toolName) || (!isToolName(toolName) && VERIFICATION_NAME.test(toolName))
}

/** A false `ok` without any detail is how some plugins report a finished job that found problems. */
function isJsonFailure(text: string): boolean {
  if (!text.startsWith('{') || text.length > MAX_JSON_CHARS) return false
  let record: Record<string, unknown>
  try {
    record = JSON.parse(text)
  } catch {
    return false // ordinary output that begins with a brace
  }
  if (record.ok !== false && record.success !== false) return false
  const detail = record.error ?? record.message
  return Boolean(typeof detail === 'string' ? detail.trim() : detail)
}
