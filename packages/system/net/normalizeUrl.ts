import type { Result } from '@larkspan/core/result.ts'

const MAX_URL_LEN = 2000

/** A web address that a model wrote, parsed and raised to https. The parser brings every spelling of a host to one form. */
export function normalizeUrl(raw: string): Result<{ url: URL }> {
  const text = raw.trim()
  if (!text) return { ok: false, error: 'URL 不能为空' }
  if (text.length > MAX_URL_LEN) return { ok: false, error: `URL 过长（>${MAX_URL_LEN} 字符）` }
  const url = URL.parse(text.replaceAll('\\', '/'))
  if (!url) return { ok: false, error: 'URL 格式无效' }
  if (!/^https?:$/.test(url.protocol))
    return { ok: false, error: `仅支持 http/https 地址（收到 ${url.protocol}）` }
  if (url.username || url.password) return { ok: false, error: 'URL 不能包含内嵌凭据（user:pass@）' }
  url.protocol = 'https:'
  return { ok: true, url }
}
