/** Why a search failed, in words that tell the model whether trying again can help. */
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'

const DEEPSEEK_STATUSES: Record<number, string> = {
  400: 'DeepSeek 搜索请求无效（HTTP 400）——query 为空、超过 128 字符或字段非法',
  401: 'DeepSeek 搜索鉴权失败（HTTP 401：API key 缺失或无效）——请检查「设置 → 网络搜索」或「模型提供商」里的 DeepSeek key',
  402: 'DeepSeek 搜索失败（HTTP 402：账户余额不足）——请先充值再试',
  403: 'DeepSeek 搜索拒绝访问（HTTP 403）',
  429: 'DeepSeek 搜索限流（HTTP 429）——稍后重试',
}

const ACCOUNT_CODES = new Map([
  ['SEARCH_RATE_LIMITED', '搜索过于频繁，请稍后重试'],
  ['SEARCH_DAILY_LIMITED', '搜索次数已达上限（24 小时窗口），请稍后再试'],
  ['SEARCH_UNAVAILABLE', '联网搜索暂不可用（服务端未配置搜索提供方）'],
  ['SEARCH_TIMEOUT', '搜索超时，请稍后重试'],
  ['SEARCH_BAD_QUERY', '搜索词无效（长度需为 1~128 个字符）'],
  ['UNAUTHORIZED', '登录已过期，请重新登录后再试'],
  ['SESSION_EXPIRED', '登录已过期，请重新登录后再试'],
])

export function describeSearchStatus(who: string, status: number): string {
  if (status === 401 || status === 403)
    return `${who} 拒绝访问（HTTP ${status}：被判定为自动化请求）——这类拒绝**重试无效**，请配置搜索 API key（设置 → 网络搜索）`
  if (status === 429) return `${who} 限流（HTTP 429）——稍后重试，或配置搜索 API key 更稳定`
  return status >= 500 ? `${who} 服务端错误（HTTP ${status}）——稍后重试` : `${who} 返回 HTTP ${status}`
}

export function describeDeepSeekStatus(status: number): string {
  if (status === 408 || status >= 500) return `DeepSeek 搜索服务暂时不可用（HTTP ${status}）——稍后重试`
  return DEEPSEEK_STATUSES[status] ?? `DeepSeek 搜索返回 HTTP ${status}`
}

export const describeAccountFailure = (code: string, status: number): string =>
  ACCOUNT_CODES.get(code) ?? `联网搜索服务暂时不可用（HTTP ${status}）`

export function describeNetworkError(error: unknown): string {
  const code = firstText(fieldsOf(fieldsOf(error).cause).code, fieldsOf(error).code)
  if (['ENOTFOUND', 'EAI_AGAIN'].includes(code))
    return `无法解析搜索引擎域名（${code}）——请检查网络或代理的 DNS 设置`
  if (code === 'ECONNREFUSED') return `连接被拒绝（${code}）——**若你配置了代理，多半是代理没有在运行**`
  if (['ECONNRESET', 'ETIMEDOUT', 'UND_ERR_SOCKET', 'UND_ERR_CONNECT_TIMEOUT'].includes(code))
    return `无法连接到搜索引擎（${code}）——若你在使用代理，请确认该代理能访问此站点`
  return errorText(error) || '未知网络错误'
}
