/** Reads a stored, partial or older entry of the setting `mcpServers`. It judges neither the address nor the command. */
import type { Language } from '../i18n/lookup.ts'
import { tMain } from '../i18n/mainTexts.ts'
import { isRecord } from '../json/isRecord.ts'
import { type Fields, fieldsOf, firstText, listOf } from '../json/jsonFields.ts'
import { type MCPServerConfig, type MCPToolRule, TOOL_RULE_ACTIONS } from '../types/mcp.ts'

/** The page and Node.js both have it; this package has the types of neither. */
declare const URL: { canParse(url: string): boolean }

/** The rules are walked at every turn of the agent. */
const MAX_TOOL_RULES = 200

/** Throws a message for the user when a remote server has no usable address. */
export function normalizeMCPServerConfig(value: unknown, language: Language = 'zh-CN'): MCPServerConfig {
  const entry = fieldsOf(value)
  const type = entry.type === 'http' || entry.type === 'sse' ? entry.type : 'stdio'
  const toolRules = listOf(entry.toolRules).flatMap(readToolRule).slice(0, MAX_TOOL_RULES)
  return {
    id: String(entry.id ?? ''),
    name: String(entry.name || entry.command || ''),
    type,
    command: typeof entry.command === 'string' ? entry.command : undefined,
    args: listOf(entry.args).map(String),
    url: type === 'stdio' ? undefined : requireUrl(entry, type, language),
    enabled: entry.enabled !== false,
    autoApprove: entry.autoApprove === true,
    toolRules: toolRules.length > 0 ? toolRules : undefined,
    env: normalizeServerEnv(entry.env),
  }
}

/** The members of a server's `env` that are texts; nothing when it is not a record. */
export function normalizeServerEnv(env: unknown): MCPServerConfig['env'] {
  if (!isRecord(env)) return undefined
  return Object.fromEntries(
    Object.entries(env).filter((member): member is [string, string] => typeof member[1] === 'string'),
  )
}

function requireUrl(entry: Fields, type: string, language: Language): string {
  const url = firstText(entry.url).trim()
  if (URL.canParse(url)) return url
  const name = String(entry.name || tMain('mcp.unnamed', language))
  throw new Error(tMain(url ? 'mcp.badUrl' : 'mcp.noUrl', language, { name, type, url }))
}

function readToolRule(value: unknown): MCPToolRule[] {
  const rule = fieldsOf(value)
  const tool = firstText(rule.tool).trim()
  const action = TOOL_RULE_ACTIONS.find((known) => known === rule.action)
  return tool && action ? [{ tool, action }] : []
}
