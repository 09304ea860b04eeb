/** The vendor account and its plans. A failure is answered as `{ error, code }`, never thrown. */
import { maybe, oneOf, text } from '../json/checks.ts'
import type {
  AccountFailure,
  AccountProfile,
  CodeRequest,
  PaymentPlan,
  SignInAnswer,
} from '../types/account.ts'
import { request } from './define.ts'

type Done = { success: true } | AccountFailure

const email = ['email', text] as const
const code = ['code', text] as const
const password = ['password', text] as const

export const auth = {
  /** Without a service nothing of the account is offered: no sign-in, plans, hosted models or market. */
  hasService: request('auth:hasService').gives<boolean>(),
  login: request('auth:login', ['username', text], password).gives<SignInAnswer | CodeRequest>(),
  verifyLogin: request('auth:verifyLogin', ['loginToken', text], code).gives<SignInAnswer>(),
  register: request('auth:register', ['username', text], email, password, code, [
    'inviteCode',
    maybe(text),
  ]).gives<SignInAnswer>(),
  sendCode: request('auth:sendCode', email).gives<Done>(),
  sendResetCode: request('auth:sendResetCode', email).gives<Done>(),
  resetPassword: request('auth:resetPassword', email, code, ['newPassword', text]).gives<Done>(),
  getProfile: request('auth:getProfile').gives<{ user: AccountProfile } | AccountFailure>(),
  logout: request('auth:logout').gives<void>(),
  restoreSession: request('auth:restoreSession').gives<SignInAnswer>(),
  openAccountPage: request('auth:openAccountPage').gives<Done>(),
  openLegalPage: request('auth:openLegalPage', ['page', oneOf('terms', 'privacy')]).gives<Done>(),
  openPaymentPage: request('auth:openPaymentPage', ['plan', maybe(text)]).gives<Done>(),
}

export const payment = {
  getPlans: request('payment:getPlans').gives<PaymentPlan[] | AccountFailure>(),
}
