/** The addresses of remotes: taken apart, checked before git gets them, and made fit to show. */
import type { AcceptedRemoteUrl, RemoteDescriptor } from '@larkspan/core/git/remote.ts'
import type { Result } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'

const WITH_SCHEME = /^([a-z][a-z\d+.-]*):\/\/(?:([^/]*)@)?/i
const SCP_LIKE = /^[^@/\\:\s]+@([^:/\\\s]+):(.+)$/
const LOCAL_PATH = /^(?:[a-z]:[\\/]|\\\\|\/)/i

const PROTOCOLS: Record<string, RemoteDescriptor['protocol']> = {
  'https:': 'https',
  'http:': 'https',
  'ssh:': 'ssh',
  'git:': 'git',
}

/** Nothing for an address that names no host, or no owner and repository on it. */
export function parseRemoteUrl(address: string): RemoteDescriptor | null {
  const [, host, path] = address.trim().match(SCP_LIKE) ?? []
  const url = URL.parse(host ? `ssh://${host}` : address)
  if (!url?.hostname) return null
  const segments = (path ?? url.pathname)
    .replace(/\.git\/*$/i, '')
    .split('/')
    .filter((segment) => segment !== '')
  const repo = segments.pop()
  if (!repo || segments.length === 0) return null
  const namespace = segments.join('/')
  return {
    host: url.host.toLowerCase(),
    hostname: url.hostname.toLowerCase(),
    namespace,
    repo,
    fullPath: `${namespace}/${repo}`,
    protocol: PROTOCOLS[url.protocol] ?? 'other',
    cleartext: url.protocol === 'http:',
  }
}

export const redactUserinfo = (address: string): string => address.trim().replace(WITH_SCHEME, '$1://')

/** Refuses a password or token in the address above all: git would store it in the clear. */
export function checkRemoteUrl(typed: string): Result<AcceptedRemoteUrl> {
  const address = typed.trim()
  if (address === '') return { ok: false, error: say('git.remote.emptyUrl') }
  if (/\s/.test(address)) return { ok: false, error: say('git.remote.space') }
  const [, scheme, userinfo] = address.match(WITH_SCHEME) ?? []
  if (scheme) return checkScheme(scheme.toLowerCase(), userinfo)
  if (SCP_LIKE.test(address)) return { ok: true, kind: 'ssh' }
  if (LOCAL_PATH.test(address)) return { ok: true, kind: 'local', warning: say('git.remote.localWarning') }
  return { ok: false, error: say('git.remote.unrecognized') }
}

function checkScheme(proto: string, userinfo: string | undefined): Result<AcceptedRemoteUrl> {
  const isSsh = proto === 'ssh' || proto === 'git'
  if (userinfo !== undefined && (!isSsh || userinfo.includes(':'))) {
    return { ok: false, error: say('git.remote.hasCredentials') }
  }
  if (isSsh) return { ok: true, kind: 'ssh' }
  if (proto === 'https') return { ok: true, kind: 'https' }
  if (proto === 'http') return { ok: true, kind: 'http', warning: say('git.remote.httpWarning') }
  if (proto === 'file') return { ok: true, kind: 'local' }
  return { ok: false, error: say('git.remote.badProtocol', { proto }) }
}
