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

/** Empty when nobody is signed in, or no service is set. */
export const getAccountToken = (): string => (accountBase() ? getExtra('accountToken') : '')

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
    if (isCurrent) setExtra('accountUser', user)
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
  setExtra('accountToken', token)
  setExtra('accountUser', user)
}

const profileIn = (data: unknown) => accountProfile(fieldsOf(fieldsOf(data).user ?? data))
