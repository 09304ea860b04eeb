/** The access tokens that the user has stored, one for each host. They lie in the encrypted settings. */
import type { GitCredential, HostingProvider, PublicCredential } from '@larkspan/core/git/remote.ts'
import { say } from '../../base/say.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'

const PUBLIC_HOSTS: [string, HostingProvider][] = [
  ['github.com', 'github'],
  ['gitee.com', 'gitee'],
  ['gitlab.com', 'gitlab'],
]

/** Only the public services are known, not an instance of one's own. */
export const hostToProvider = (hostname: string): HostingProvider | undefined =>
  PUBLIC_HOSTS.find(([host]) => `.${tidyHost(hostname)}`.endsWith(`.${host}`))?.[1]

export const findCredential = (hostname: string): GitCredential | undefined =>
  readCredentials().find(({ host }) => host === tidyHost(hostname))

export const listCredentials = (): PublicCredential[] =>
  readCredentials().map(({ host, provider, username }) => ({ host, provider, username, hasToken: true }))

/** Replaces the host's token. Throws when something is missing, or the host belongs to no known service. */
export function storeCredential(given: {
  host: string
  token: string
  username?: string
  provider?: HostingProvider
}): void {
  const [host, token] = [tidyHost(given.host), given.token.trim()]
  if (!host || !token) throw new Error(say('git.cred.empty'))
  const provider = given.provider ?? hostToProvider(host)
  if (!provider) throw new Error(say('git.cred.unknownHost', { host }))
  const username = given.username?.trim() || undefined
  setExtra('gitCredentials', [...credentialsOfOthers(host), { host, provider, username, token, kind: 'pat' }])
}

export const removeCredential = (host: string): void => setExtra('gitCredentials', credentialsOfOthers(host))

const readCredentials = () => getExtra('gitCredentials').filter(({ host, token }) => host && token.trim())
const credentialsOfOthers = (host: string) => readCredentials().filter((each) => each.host !== tidyHost(host))
const tidyHost = (host: string) => host.trim().toLowerCase()
