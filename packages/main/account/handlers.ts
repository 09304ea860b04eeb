/** Signing in and out, the profile, the plans, and the models that the account service knows. */
import { hostedProvider, paymentPlan } from '@larkspan/core/account/accountChecks.ts'
import { soundEntries } from '@larkspan/core/json/checks.ts'
import { fieldsOf, firstText, listIn, listOf } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { accountBase } from '../base/accountBase.ts'
import { desktop } from '../base/desktop.ts'
import type { SomeHandlers } from '../base/handlerTypes.ts'
import { say } from '../base/say.ts'
import { type AccountApiResult, accountApi } from './accountApi.ts'
import {
  failureOf,
  getAccountToken,
  refreshProfile,
  restoreSession,
  signOut,
  takeSignIn,
} from './accountSession.ts'
import { listProviders } from './listProviders.ts'

/** For requests during which the service sends a mail or hashes a password. */
const LONG_TIMEOUT_MS = 30_000
const PAID_PLANS = ['lite', 'pro', 'max']

const postPatiently = (path: string, body: object) => accountApi(path, { body, timeoutMs: LONG_TIMEOUT_MS })

export const accountHandlers = {
  'auth:hasService': () => accountBase() !== '',

  'auth:login': async (body) => {
    const answer = await postPatiently('/auth/login', body)
    const { requireCode, loginToken, emailHint } = fieldsOf(answer.ok && answer.data)
    if (!requireCode) return takeSignIn(answer)
    return { requireCode: true, loginToken: firstText(loginToken), emailHint: firstText(emailHint) }
  },
  'auth:verifyLogin': async (body) => takeSignIn(await accountApi('/auth/login', { body })),
  'auth:register': async ({ inviteCode, ...body }) =>
    takeSignIn(await postPatiently('/auth/register', { ...body, invite_code: inviteCode })),
  'auth:restoreSession': restoreSession,
  'auth:getProfile': refreshProfile,
  'auth:logout': signOut,

  'auth:sendCode': async (body) => done(await postPatiently('/auth/send-code', body)),
  'auth:sendResetCode': async (body) => done(await postPatiently('/auth/send-reset-code', body)),
  'auth:resetPassword': async (body) => done(await accountApi('/auth/reset-password', { body })),

  'auth:openAccountPage': () => openWebPage('/account.html'),
  'auth:openLegalPage': ({ page }) => openWebPage(`/${page}/`),
  'auth:openPaymentPage': ({ plan = '' }) => {
    const choice = PAID_PLANS.includes(plan.toLowerCase()) ? `&plan=${plan.toLowerCase()}` : ''
    return openWebPage(`/account.html?tab=buy${choice}`)
  },

  'payment:getPlans': async () => {
    const answer = await accountApi('/payment/plans')
    return answer.ok ? soundEntries(paymentPlan)(listIn(answer.data, 'personal')) : failureOf(answer)
  },

  'ai:getProviders': listProviders,
  'ai:getBuiltinModels': async () => {
    const token = getAccountToken()
    if (!token) return []
    const answer = await accountApi('/ai/models', { token })
    return answer.ok ? soundEntries(hostedProvider)(listOf(answer.data)) : []
  },
} satisfies SomeHandlers

const done = (answer: AccountApiResult) => (answer.ok ? { success: true as const } : failureOf(answer))

async function openWebPage(path: string) {
  const base = accountBase()
  if (!base) return { error: say('account.noService'), code: 'NO_SERVICE' }
  try {
    await desktop().openOutside(new URL(path, base).href)
    return { success: true as const }
  } catch (error) {
    return { error: errorText(error) }
  }
}
