/*
 * Tests the credit figures, the sign-in forms and the account state behind them, with a fake
 * bridge in place of the real one. A test sets answers by channel name in fakeCore, drives the
 * real actions, and then looks at the stores or the recorded requests. The stores are shared by
 * the whole module, so beforeEach puts the bridge, the form and the account state back. Tests
 * about late answers hold a promise open, change who is signed in, and only then resolve it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { t } from '../../base/i18n/text.ts'
import { preferences } from '../../base/state/preferences.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { startChat } from '../chat/startChat.ts'
import { accessStore } from '../modelAccess/accessStore.ts'
import { login, logout, refreshProfile, restoreSignIn } from '../modelAccess/account.ts'
import { loadBuiltinModels } from '../modelAccess/models.ts'
import { chooseOwnModel } from '../modelAccess/requireModel.ts'
import { creditsOf } from './creditsOf.ts'
import { sendCode, submitAuthForm } from './loginActions.ts'
import { forgetLogin, loginStore, showForm } from './loginStore.ts'

// Vitest lifts this call above the imports. That is needed because loginActions takes auth out of
// the bridge as soon as it is loaded.
vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

// preferences and uiStore are not reset here, so a test that depends on them has to set its own
// starting values.
beforeEach(() => {
  fakeCore.reset()
  forgetLogin()
  accessStore.setState(accessStore.getInitialState())
})

// In the second case 100 - 120 is held at 0, the extra 5 make the total, and 120 percent is capped
// at 100. In the third the service's remainder of 0 wins over 300 - 100 = 200, its total of 7 is
// taken as given, and 100 / 300 rounds to 33.
test.each([
  [{}, { remaining: 0, total: 0, percentUsed: 0 }],
  [
    { quotaTotal: 100, quotaUsed: 120, extraCredits: 5 },
    { remaining: 0, total: 5, percentUsed: 100 },
  ],
  [
    { questionsLimit: 300, questionsUsed: 100, remainingQuestions: 0, totalCredits: 7 },
    { remaining: 0, total: 7, percentUsed: 33 },
  ],
])('the credits of %j', (user, credits) => expect(creditsOf(user)).toMatchObject(credits))

// Each row passes the checks that come before the one it names. The register row has a password
// and an address, so the missing code is what gets reported; "12345" is one character short.
test.each([
  ['login', { identifier: ' ', password: 'p' }, 'idRequired'],
  ['login', { identifier: 'ada' }, 'passwordRequired'],
  ['verify', { code: ' ' }, 'codeRequired'],
  ['register', { password: 'p', email: 'a@b' }, 'emailCodeRequired'],
  ['forgot', {}, 'emailAddressRequired'],
  ['reset', { code: '1', newPassword: '12345' }, 'passwordMin'],
  ['reset', { code: '1', newPassword: '123456', confirmation: '12345' }, 'passwordMismatch'],
] as const)('the form %s does not send %j', async (form, typed, reason) => {
  showForm(form, typed)
  await submitAuthForm()
  // The empty request list matters as much as the message: a refused form must not reach the
  // bridge.
  expect([loginStore.getState().error, fakeCore.requests]).toEqual([t(`ai.auth.err.${reason}`), []])
})

test('the second step takes the newest token, and an expired one leads back with the password kept', async () => {
  // The first login takes "first" and opens the verify form. sendCode logs in again and takes
  // "second", which has to replace the older token in the store.
  const tokens = ['first', 'second']
  fakeCore.answer('auth:login', () => ({ requireCode: true, loginToken: tokens.shift() }))
  fakeCore.answer('auth:verifyLogin', () => ({ error: 'too late', code: 'LOGIN_TOKEN_EXPIRED' }))
  showForm('login', { identifier: ' ada ', password: ' p ' })
  await submitAuthForm()
  await sendCode()
  loginStore.setState({ code: ' 123 ' })
  await submitAuthForm()
  // The name is sent trimmed, but the password keeps its spaces, as they may be part of it.
  const signIn = { username: 'ada', password: ' p ' }
  expect(fakeCore.requests.map(({ input }) => input)).toEqual([
    signIn,
    signIn,
    { loginToken: 'second', code: '123' },
  ])
  expect(loginStore.getState()).toMatchObject({
    form: 'login',
    password: ' p ',
    error: t('ai.auth.err.codeExpired'),
  })
})

test('a profile that arrives after its user has signed out is dropped', async () => {
  const late = Promise.withResolvers()
  accessStore.setState({ accountUser: { username: 'ada' } })
  fakeCore.answer('auth:getProfile', () => late.promise)
  fakeCore.answer('auth:login', () => ({ ok: true, user: { username: 'bob' } }))
  // This request starts while ada is signed in and is answered only after bob has come, so her
  // profile must not overwrite his.
  const refreshed = refreshProfile()
  await logout()
  await login('bob', 'p')
  late.resolve({ user: { username: 'ada' } })
  await refreshed
  expect(accessStore.getState().accountUser).toEqual({ username: 'bob' })
})

test('a saved sign-in that has ended is noticed at the start', async () => {
  fakeCore.answer('auth:hasService', () => true)
  fakeCore.answer('auth:restoreSession', () => ({ ok: true, user: { username: 'ada' } }))
  // Restoring the session succeeds and names ada; it is the profile request afterwards that
  // reports the end and has to clear the user again.
  fakeCore.answer('auth:getProfile', () => ({ error: 'gone', code: 'SIGNED_OUT' }))
  await restoreSignIn()
  expect(accessStore.getState()).toMatchObject({ hasAccountService: true, accountUser: null })
})

test('the hosted models are asked for again until they come, and not brought by a late answer to who has left', async () => {
  // Signing in and the first refresh must leave no hosted model, and the second refresh must bring
  // one. The emptied list shows that all three offers were fetched.
  const offers = [[], [], [{ provider: 'a', defaultModel: '1' }]]
  const hosted = () => accessStore.getState().builtInModels.length
  fakeCore.answer('auth:login', () => ({ ok: true, user: { username: 'ada' } }))
  fakeCore.answer('auth:getProfile', () => ({ user: { username: 'ada' } }))
  fakeCore.answer('ai:getBuiltinModels', () => offers.shift())
  await login('ada', 'p')
  await refreshProfile()
  expect(hosted()).toBe(0)
  await refreshProfile()
  expect([hosted(), offers]).toEqual([1, []])

  const late = Promise.withResolvers()
  fakeCore.answer('ai:getBuiltinModels', () => late.promise)
  // The second half starts loading while ada is signed in and signs out before the answer, so the
  // count has to stay at 0.
  const loaded = loadBuiltinModels()
  await logout()
  late.resolve([{ provider: 'a', defaultModel: '1' }])
  await loaded
  expect(hosted()).toBe(0)
})

test('who would rather not sign in goes on with a model of their own, or is led to where one is added', () => {
  const own = { provider: 'custom', model: 'm', apiKey: 'k', label: 'M', baseURL: '' }
  preferences.setState({ customModels: [], activeModelId: 'hosted' })
  chooseOwnModel()
  expect(uiStore.getState().settingsInitialTab).toBe('models')
  preferences.setState({
    customModels: [
      { ...own, id: 'a' },
      { ...own, id: 'b' },
    ],
  })
  // "hosted" is not one of the user's own models, so the first round picks the first of them, "a".
  // Then "b" is made active, and the second round must leave it alone.
  for (const chosen of ['a', 'b']) {
    chooseOwnModel()
    expect(preferences.getState().activeModelId).toBe(chosen)
    preferences.setState({ activeModelId: 'b' })
  }
})

test('credits that are spent outside a turn show too', async () => {
  accessStore.setState({ accountUser: { username: 'ada', totalCredits: 9 } })
  fakeCore.answer('auth:getProfile', () => ({ user: { username: 'ada', totalCredits: 8 } }))
  // startChat returns its own cleanup, and running it at the end keeps its listeners out of other
  // tests.
  onTestFinished(startChat())
  fakeCore.send('ai:onAgentStream', { content: '', done: false, credits: { used: 1 }, turnId: 'memory' })
  // The stream event only sets off the profile request, so the new figure arrives some time after
  // send returns and has to be polled for.
  await expect.poll(() => accessStore.getState().accountUser?.totalCredits).toBe(8)
})
