/** The addresses of services to which a key or a token is sent. */

import { type Language, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { addressTexts } from '@larkspan/core/i18n/texts/addressTexts.ts'

const LOCAL_HOST = /^(localhost|127(\.\d+){3}|\[::1\])$/

/** Throws a message that begins with the label unless a credential would travel encrypted, or not at all. */
export function assertHttpsOrLocal(base: string, label: string, language: Language = 'zh-CN'): void {
  const refusal = (reason: 'notUrl' | 'notEncrypted') =>
    new Error(textLookup(addressTexts)(reason, language, { label, base }))
  const url = URL.parse(base)
  if (!url) throw refusal('notUrl')
  if (url.protocol !== 'https:' && !LOCAL_HOST.test(url.hostname)) throw refusal('notEncrypted')
}

export const stripTrailingSlash = (url = ''): string => url.replace(/\/+$/, '')
