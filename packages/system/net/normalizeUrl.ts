import { type Language, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { addressTexts } from '@larkspan/core/i18n/texts/addressTexts.ts'
import type { Result } from '@larkspan/core/result.ts'

const MAX_URL_LEN = 2000

/** A web address that a model wrote, parsed and raised to https. The parser brings every spelling of a host to one form. */
export function normalizeUrl(raw: string, language: Language = 'zh-CN'): Result<{ url: URL }> {
  const refuse = (reason: keyof typeof addressTexts, protocol = '') => ({
    ok: false as const,
    error: textLookup(addressTexts)(reason, language, { max: MAX_URL_LEN, protocol }),
  })
  const text = raw.trim()
  if (!text) return refuse('emptyUrl')
  if (text.length > MAX_URL_LEN) return refuse('longUrl')
  const url = URL.parse(text.replaceAll('\\', '/'))
  if (!url) return refuse('badUrl')
  if (!/^https?:$/.test(url.protocol)) return refuse('notHttp', url.protocol)
  if (url.username || url.password) return refuse('urlWithPassword')
  url.protocol = 'https:'
  return { ok: true, url }
}
