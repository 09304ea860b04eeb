import { expect, test, vi } from 'vitest'
import { getAccountToken } from '../../account/accountSession.ts'
import { gitModelCompleter } from '../../agent/models/gitModelCompleter.ts'
import { setExtra } from '../../base/settings/store.ts'
import { accountService, ask, pageAt } from './testing/pageAt.ts'

const email = 'ada@example.com'

test('a user registers, signs out, resets the password and signs in in two steps', async () => {
  pageAt()
  const { users } = await accountService([], { secondStep: true })
  const mailed = () => users.mail.at(-1)?.code
  const register = (code?: string) => ask('auth:register', { username: '', email, password: 'one', code })
  await ask('auth:sendCode', { email })
  expect(await register('0')).toMatchObject({ code: 'CODE_MISMATCH' })
  expect(await register(mailed())).toMatchObject({ ok: true, user: { email } })
  expect(await ask('ai:getBuiltinModels')).toMatchObject([{ provider: 'deepseek' }])

  await ask('auth:logout')
  expect(await ask('auth:getProfile')).toEqual({ error: '未登录', code: 'SIGNED_OUT' })
  await ask('auth:sendResetCode', { email })
  expect(await ask('auth:resetPassword', { email, code: mailed(), newPassword: 'two' })).toEqual({
    success: true,
  })
  const step = await ask('auth:login', { username: 'ada', password: 'two' })
  expect([step, getAccountToken()]).toMatchObject([{ requireCode: true }, ''])
  expect(await ask('auth:verifyLogin', { ...step, code: mailed() })).toMatchObject({ ok: true })
  expect(await ask('payment:getPlans')).toHaveLength(3)
})

test('a saved session outlasts a service that is away, and ends when the service has ended it', async () => {
  pageAt()
  const away = await accountService()
  away.signIn()
  await away.close()
  expect(await ask('auth:restoreSession')).toMatchObject({ ok: true })
  expect(await ask('auth:getProfile')).toEqual({ error: '无法连接服务器，请检查网络后重试' })
  expect(getAccountToken()).not.toBe('')

  await accountService()
  expect(await ask('auth:restoreSession')).toMatchObject({ ok: true })
  expect(await ask('auth:getProfile')).toMatchObject({ code: 'SIGNED_OUT' })
  expect(getAccountToken()).toBe('')
})

test.each<[what: string, ask: () => unknown]>([
  ['the profile', () => ask('auth:getProfile')],
  ['a transcription', () => ask('ai:transcribe', { wav: Buffer.from('RIFF') })],
  ['an answer', () => gitModelCompleter('', 'Hi', { provider: 'deepseek', model: 'deepseek-flash' })],
])(
  'a session that the service ends is given up once it refuses %s, and the page hears of it',
  async (_, refused) => {
    const { sent } = pageAt()
    const { signIn, users } = await accountService()
    signIn()
    expect(await ask('auth:getProfile')).toMatchObject({ user: { email } })
    users.endSession(getAccountToken())
    expect(await refused()).not.toMatchObject({ error: expect.stringContaining('Please sign in') })
    await expect.poll(() => sent('config:changed')).toEqual([{ key: 'accountToken' }])
    expect(getAccountToken()).toBe('')
  },
)

test.each(['', 'http://example.com/api'])(
  'with the address "%s" nothing is offered or requested',
  async (base) => {
    pageAt()
    using fetch = vi.spyOn(globalThis, 'fetch')
    setExtra('accountApiBase', base)
    setExtra('accountToken', 'left-over')
    expect(await ask('auth:hasService')).toBe(false)
    expect(await ask('auth:login', { username: 'a', password: 'b' })).toMatchObject({ code: 'NO_SERVICE' })
    expect(await ask('ai:getBuiltinModels')).toEqual([])
    expect(await ask('ai:getProviders')).toContainEqual(expect.objectContaining({ type: 'ollama' }))
    expect(fetch).not.toHaveBeenCalled()
  },
)

test('the service’s list of providers is laid over the built-in one', async () => {
  pageAt()
  await accountService([], { providers: [{ type: 'ollama', models: ['new'] }, { no: 'type' }] })
  expect(await ask('ai:getProviders')).toMatchObject([
    { models: ['new'], baseURL: 'http://localhost:11434/v1' },
  ])
})

test('a recording goes to the account’s speech service, for who is signed in', async () => {
  pageAt()
  const account = await accountService([], { transcribe: (_wav, language) => `Words in ${language}` })
  const transcribe = (wav: string) =>
    ask('ai:transcribe', { wav: Buffer.from(wav), durationMs: 900, language: 'en' })
  expect(await transcribe('')).toMatchObject({ code: 'STT_BAD_AUDIO' })
  expect(await transcribe('RIFF')).toMatchObject({ code: 'STT_UNAUTHORIZED' })
  account.signIn()
  expect(await transcribe('RIFF')).toEqual({ ok: true, text: 'Words in en' })
})

test('a hosted model repairs a sketch', async () => {
  const { at } = pageAt({ 'Blink/Blink.ino': 'int a = 1\n' })
  const { signIn, models } = await accountService([{ say: '{}' }])
  signIn()
  const mistake = { file: 'Blink.ino', line: 1, column: 9, message: "expected ';'", category: 'error' }
  const modelRef = { provider: 'deepseek', model: 'deepseek-flash' }
  const fix = ask('compile:aiFix', { projectPath: at('Blink'), fqbn: 'a:b:c', errors: [mistake], modelRef })
  expect(await fix).toMatchObject({ fixed: false, rounds: 1 })
  expect(JSON.stringify(models.requests)).toContain("expected ';'")
})
