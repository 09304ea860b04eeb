/** Who is signed in. Token and user live in the settings, so they outlast a restart wherever secrets do. */
import { accountProfile } from '@larkspan/core/account/accountChecks.ts'
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import type { AccountFailure, AccountProfile, SignInAnswer } from '@larkspan/core/types/account.ts'
import { accountBase } from '../base/accountBase.ts'
import { sendToPage } from '../base/events.ts'
import { say } from '../base/say.ts'
import { getExtra, setExtra } from '../base/settings/store.ts'
import { type AccountApiResult, accountApi } from './accountApi.ts'

const LOGOUT_TIMEOUT_MS = 5000

type ProfileAnswer = { user: AccountProfile } | AccountFailure

/** The question to the service whether it still knows the saved token. */
let sessionCheck: Promise<unknown> | undefined

const listeners = new Set<() => void>()

/**
 * Empty when nobody is signed in, or no service is set. For work that belongs to an account, by the name that
 * `accountName` gave, it is empty too while somebody else is signed in.
 */
export function getAccountToken(owner?: string | null): string {
  const { email, username } = getExtra('accountUser') ?? {}
  return accountBase() && (!owner || owner === email || owner === username) ? getExtra('accountToken') : ''
}

/** To whom work belongs that is begun now. Null when nobody is signed in, and where the service tells no name. */
export function accountName(): string | null {
  const { email, username } = getExtra('accountUser') ?? {}
  return (getAccountToken() && (email || username)) || null
}

/** Hears of every sign-in and sign-out, until the returned function is called. */
export function onAccountChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Reads the code of a refusal. Whoever stands behind the service may refuse with the same status. */
export const isAboutSession = (code: unknown): boolean =>
  code === 'UNAUTHORIZED' || code === 'SESSION_EXPIRED'

export const failureOf = ({ error, code }: AccountFailure): AccountFailure => ({
  error,
  ...(code && { code }),
})

/** Signs in with the service's answer to a login or a registration. */
export function takeSignIn(answer: AccountApiResult): SignInAnswer {
  if (!answer.ok) return failureOf(answer)
  const token = firstText(fieldsOf(answer.data).token)
  if (!token) return { error: say('account.oddAnswer') }
  const user = profileIn(answer.data)
  store(token, user)
  return { ok: true, user }
}

/** Answers at once with what was saved; whether the service still knows the token is asked meanwhile. */
export function restoreSession(): SignInAnswer {
  const token = getAccountToken()
  if (!token) return { error: say('account.noSavedSession'), code: 'SIGNED_OUT' }
  sessionCheck = fetchProfile()
  return { ok: true, user: getExtra('accountUser') ?? {} }
}

/**
 * Waits for the check of a restored session: this answer is how the page learns that the session has ended. Also for
 * whoever the service has refused: only this answer tells whether that is why.
 */
export async function refreshProfile(): Promise<ProfileAnswer> {
  await sessionCheck
  return fetchProfile()
}

/** Gives up a session that the service has ended. */
async function fetchProfile(): Promise<ProfileAnswer> {
  const token = getAccountToken()
  if (!token) return signedOut()
  const answer = await accountApi('/user/profile', { token })
  // Meanwhile the user may have signed out, or in as somebody else.
  const isCurrent = getAccountToken() === token
  if (answer.ok) {
    const user = profileIn(answer.data)
    if (isCurrent) store(token, user)
    return { user }
  }
  if (!isCurrent || !isAboutSession(answer.code)) return failureOf(answer)
  store('', undefined)
  sendToPage('config:changed', { key: 'accountToken' })
  return signedOut()
}

const signedOut = (): AccountFailure => ({ error: say('account.signedOut'), code: 'SIGNED_OUT' })

/** Takes effect at once, whether or not the service can be told. */
export function signOut(): void {
  const token = getAccountToken()
  store('', undefined)
  if (token) void accountApi('/auth/logout', { method: 'POST', token, timeoutMs: LOGOUT_TIMEOUT_MS })
}

function store(token: string, user: AccountProfile | undefined): void {
  const before = [getAccountToken(), accountName()]
  setExtra('accountToken', token)
  setExtra('accountUser', user)
  if (before[0] === token && before[1] === accountName()) return
  for (const listener of listeners) listener()
}

const profileIn = (data: unknown) => accountProfile(fieldsOf(fieldsOf(data).user ?? data))
