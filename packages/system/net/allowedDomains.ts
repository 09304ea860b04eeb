/** Lists of the domains that may be contacted, written as hosts stand in parsed URLs: punycode, no trailing dot. */
import { type Language, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { addressTexts } from '@larkspan/core/i18n/texts/addressTexts.ts'

const tidy = (name: string) => name.trim().toLowerCase()

/** The domain itself or one of its sub-domains. */
export function hostMatchesDomain(host: string, domain: string): boolean {
  const [name, ending] = [tidy(host), tidy(domain)]
  return name !== '' && ending !== '' && (name === ending || name.endsWith(`.${ending}`))
}

/** Why the host is refused; nothing when it is allowed. An absent or empty list allows every host. */
export function checkDomainAllowed(
  host: string,
  allowedDomains?: readonly string[],
  language: Language = 'zh-CN',
): string | undefined {
  if (!allowedDomains?.length || allowedDomains.some((domain) => hostMatchesDomain(host, domain)))
    return undefined
  const entries = allowedDomains.map((domain) => domain.trim()).filter(Boolean)
  const lookUp = textLookup(addressTexts)
  const nothing = lookUp('nothing', language)
  return lookUp('notAllowed', language, {
    host: tidy(host) || nothing,
    entries: entries.join(', ') || nothing,
  })
}

/** A model may narrow the run's list but never widen it. Where both have entries and share none, the answer is empty. */
export function mergeDomainAllow(egress: readonly string[] = [], asked?: string[]): string[] | undefined {
  const allowed = egress.filter(tidy)
  if (allowed.length === 0) return asked
  if (!asked?.length) return allowed
  return allowed.filter((domain) => asked.map(tidy).includes(tidy(domain)))
}
