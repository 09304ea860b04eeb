/** Why a search failed, in words that tell the model whether trying again can help. */
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'

const DEEPSEEK_STATUSES = [400, 401, 402, 403, 429] as const

const ACCOUNT_CODES = [
  'SEARCH_RATE_LIMITED',
  'SEARCH_DAILY_LIMITED',
  'SEARCH_UNAVAILABLE',
  'SEARCH_TIMEOUT',
  'SEARCH_BAD_QUERY',
  'UNAUTHORIZED',
  'SESSION_EXPIRED',
] as const

export function describeSearchStatus(who: string, status: number): string {
  if (status === 401 || status === 403) return agentText('web.search.tooAutomatic', { who, status })
  if (status === 429) return agentText('web.search.tooOften', { who })
  return agentText(status >= 500 ? 'web.search.serverFault' : 'web.search.status', { who, status })
}

export function describeDeepSeekStatus(status: number): string {
  if (status === 408 || status >= 500) return agentText('web.deepSeek.down', { status })
  const known = DEEPSEEK_STATUSES.find((one) => one === status)
  return agentText(known ? `web.deepSeek.${known}` : 'web.deepSeek.status', { status })
}

export function describeAccountFailure(code: string, status: number): string {
  const known = ACCOUNT_CODES.find((one) => one === code)
  return agentText(known ? `web.account.${known}` : 'web.account.down', { status })
}

export function describeNetworkError(error: unknown): string {
  const code = firstText(fieldsOf(fieldsOf(error).cause).code, fieldsOf(error).code)
  if (['ENOTFOUND', 'EAI_AGAIN'].includes(code)) return agentText('web.network.noAddress', { code })
  if (code === 'ECONNREFUSED') return agentText('web.network.refused', { code })
  if (['ECONNRESET', 'ETIMEDOUT', 'UND_ERR_SOCKET', 'UND_ERR_CONNECT_TIMEOUT'].includes(code))
    return agentText('web.network.unreachable', { code })
  return errorText(error) || agentText('web.network.unknown')
}
