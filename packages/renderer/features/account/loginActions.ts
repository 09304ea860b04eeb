/** What the forms of the sign-in screen send. None of these rejects: a failure stands in the form. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { AccountFailure, CodeRequest, SignInAnswer } from '@larkspan/core/types/account.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { login, register, verifyLogin } from '../modelAccess/account.ts'
import { type LoginForm, type LoginState, loginStore, showForm } from './loginStore.ts'

const RESEND_AFTER_MS = 60_000
const MIN_PASSWORD_CHARS = 6

/**
 * Codes that are not listed here are shown with the error text that came with the answer.
 */
const CODE_ERRORS: Record<string, AppTextKey> = {
  CODE_EXPIRED: 'ai.auth.err.codeExpiredResend',
  CODE_MISSING: 'ai.auth.err.codeMissing',
  CODE_MISMATCH: 'ai.auth.err.codeMismatch',
}

const { auth } = bridge

/** A sign-in that succeeds closes the screen by itself. */
const SUBMITS: Record<LoginForm, (typed: LoginState) => Promise<void> | void> = {
  // The name is trimmed for the check and for sending. The password is taken as typed, so one made
  // of spaces alone passes the check.
  login({ identifier, password }) {
    if (!identifier.trim()) return refuse('ai.auth.err.idRequired')
    if (!password) return refuse('ai.auth.err.passwordRequired')
    return ask('submit', () => login(identifier.trim(), password), askForMailedCode)
  },

  // loginToken is not typed: askForMailedCode puts it into the store, and each resend replaces it,
  // so it is read at the moment of submitting.
  verify({ loginToken, code }) {
    if (!code.trim()) return refuse('ai.auth.err.codeRequired')
    return ask('submit', () => verifyLogin(loginToken, code.trim()))
  },

  // The first check that fails ends the call, so one message shows at a time and the order decides
  // which: with nothing typed it is the password.
  register({ email, password, code, invite }) {
    if (!password) return refuse('ai.auth.err.passwordRequired')
    if (!email.trim()) return refuse('ai.auth.err.emailRequired')
    if (!code.trim()) return refuse('ai.auth.err.emailCodeRequired')
    return ask('submit', () => register('', email.trim(), password, code.trim(), invite.trim()))
  },

  // showForm would not do here, since it clears the waiting request and ask would then drop the
  // answer, along with its message and the start of the countdown.
  forgot({ resetEmail }) {
    if (!resetEmail.trim()) return refuse('ai.auth.err.emailAddressRequired')
    // A code that is being sent just now is the one for the next form.
    loginStore.setState({ form: 'reset', error: '' })
  },

  // The new password is counted and compared untrimmed: five characters are refused, six are
  // enough.
  reset({ resetEmail, code, newPassword, confirmation }) {
    if (!code.trim()) return refuse('ai.auth.err.forgotCodeRequired')
    if (newPassword.length < MIN_PASSWORD_CHARS) return refuse('ai.auth.err.passwordMin')
    if (newPassword !== confirmation) return refuse('ai.auth.err.passwordMismatch')
    // The address used for the reset becomes the login name. The old password no longer fits and
    // is emptied, and both waiting times start from nothing.
    const identifier = resetEmail.trim()
    return ask(
      'submit',
      () => auth.resetPassword(identifier, code.trim(), newPassword),
      () =>
        showForm('login', {
          identifier,
          password: '',
          info: t('ai.auth.msg.resetOk'),
          resendAt: 0,
          resendResetAt: 0,
        }),
    )
  },
}

export async function submitAuthForm(): Promise<void> {
  const typed = loginStore.getState()
  await SUBMITS[typed.form](typed)
}

/** Has the code of the form on screen mailed, for the first time or again. */
export async function sendCode(): Promise<void> {
  const { form, identifier, password, email, resetEmail } = loginStore.getState()
  // The second step has no resend request of its own. Logging in again with the kept name and
  // password has a new code mailed and brings a new token.
  if (form === 'verify') return ask('send', () => login(identifier.trim(), password), askForMailedCode)
  if (form === 'register') {
    if (!email.trim()) return refuse('ai.auth.err.emailFirst')
    // The time is worked out when the answer arrives, so the minute starts with a successful send
    // and a failed one can be repeated at once.
    const noteSent = () => loginStore.setState({ info: t('ai.auth.msg.codeSent'), resendAt: nextResend() })
    return ask('send', () => auth.sendCode(email.trim()), noteSent)
  }
  // "forgot" and "reset" end up here and share one address and one waiting time, so going from one
  // to the other does not shorten the wait.
  if (!resetEmail.trim()) return refuse('ai.auth.err.emailAddressRequired')
  const noteSent = () =>
    loginStore.setState({ info: t('ai.auth.msg.resetSent'), resendResetAt: nextResend() })
  return ask('send', () => auth.sendResetCode(resetEmail.trim()), noteSent)
}

function askForMailedCode(answer: SignInAnswer | CodeRequest): void {
  // A login that needs no second step has nothing to show here.
  if (!('requireCode' in answer)) return
  const info = t('ai.auth.msg.codeSentTo', { email: answer.emailHint ?? '' })
  showForm('verify', { loginToken: answer.loginToken, info, resendAt: nextResend() })
}

/** One request at a time; its answer is dropped when its form has left the screen. */
async function ask<Answer extends object>(
  kind: 'submit' | 'send',
  send: () => Promise<Answer | AccountFailure>,
  onSuccess?: (answer: Answer) => void,
): Promise<void> {
  // A second click while a request is waiting does nothing, whichever of the two kinds is under
  // way.
  if (loginStore.getState().request) return
  const request = { kind }
  loginStore.setState({ request, error: '', info: '' })
  const answer = await send().catch(ignoreFailure)
  // Compared by identity, not by kind. showForm and forgetLogin clear the request and a later ask
  // stores a new object, so an outdated answer cannot pass for the current one even if both are
  // "submit".
  if (loginStore.getState().request !== request) return
  loginStore.setState({ request: undefined })
  if (!answer) refuse(kind === 'send' ? 'ai.auth.err.sendFailed' : 'ai.auth.err.networkRetry')
  else if (isFailure(answer)) showFailure(answer)
  else onSuccess?.(answer)
}

function showFailure({ error, code = '' }: AccountFailure): void {
  const known = CODE_ERRORS[code]
  // The mailed code is useless without a valid token, so the first step has to be repeated.
  // showForm keeps the name and password, and resendAt is freed.
  if (code === 'LOGIN_TOKEN_EXPIRED' || code === 'LOGIN_TOKEN_INVALID')
    showForm('login', { error: t('ai.auth.err.codeExpired'), resendAt: 0 })
  else loginStore.setState({ error: known ? t(known) : error })
}

const isFailure = (answer: object): answer is AccountFailure => 'error' in answer

const nextResend = () => Date.now() + RESEND_AFTER_MS

function refuse(reason: AppTextKey): void {
  loginStore.setState({ error: t(reason) })
}
