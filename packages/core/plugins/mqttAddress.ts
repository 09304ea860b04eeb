/** Where an MQTT connection may go and what it may publish. Hosts are judged by their text; no name is resolved. */

export const PLAINTEXT_SCHEMES = ['mqtt', 'tcp', 'ws']
export const BROKER_URL = /^(mqtts?|wss?|tcp|tls):\/\//i
/** The metadata services of clouds, and the unspecified address. */
export const FORBIDDEN_HOSTS = ['169.254.169.254', '169.254.170.2', '100.100.100.200', '0.0.0.0']

const LOOPBACK = /^(localhost|localhost\.localdomain|ip6-localhost|::1|127(\.\d{1,3}){3})$/
const PRIVATE_IPV4 = /^(10\.\d{1,3}|192\.168|172\.(1[6-9]|2\d|3[01])|169\.254)(\.\d{1,3}){2}$/
const PRIVATE_IPV6 = /^(f[cd][\da-f]{2}|fe[89ab][\da-f]):/

export const normalizeHost = (host: string): string =>
  host
    .trim()
    .replace(/^\[|\]$/g, '')
    .toLowerCase()

export const isLoopback = (host: string): boolean => LOOPBACK.test(normalizeHost(host))

export const isPrivateHost = (host: string): boolean =>
  [LOOPBACK, PRIVATE_IPV4, PRIVATE_IPV6].some((range) => range.test(normalizeHost(host)))

/** The mark of a connection whose certificate is not verified. */
export const certInsecureFlag = (verifiesCertificate: unknown): 'cert' | undefined =>
  verifiesCertificate === false ? 'cert' : undefined

export function isAllowedTopic(topic: string, patterns: unknown): boolean {
  if (!topic || !Array.isArray(patterns)) return false
  return patterns.map(String).some((pattern) => pattern === topic || topicRegex(pattern)?.test(topic))
}

/** "+" is one level, "#" all that follows; nothing for a pattern with a "#" that is not last. */
export function topicRegex(pattern: string): RegExp | undefined {
  if (pattern.slice(0, -1).includes('#')) return undefined
  const source = pattern
    .replace(/[.*?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('+', '[^/]*')
    .replace('#', '.*')
  return new RegExp(`^${source}$`, 's')
}
