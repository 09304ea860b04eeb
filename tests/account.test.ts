import { startAccountServer } from '@larkspan/account-server/startAccountServer.ts'
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { expect, test } from 'vitest'
import { composerOf, say, untilAnswered } from './support/chatActions.ts'
import { buttonOf, fieldOf, showSettings } from './support/settingsActions.ts'
import { testApp } from './support/testApp.ts'

test('a user registers, spends a credit, signs out, and comes back with a new password', async () => {
  await using models = await startModelServer(() => ({ say: 'Hello, Ada.' }))
  await using service = await startAccountServer({ upstream: models.url, secondStep: true })
  const { page, pageErrors } = await testApp({ settings: { extra: { accountApiBase: service.url } } })
  const avatar = page.getByRole('button', { name: 'ada', exact: true })
  const enter = async (key: AppTextKey, text: string) => {
    await fieldOf(page, key).fill(text)
    await page.keyboard.press('Enter')
  }
  const openSignIn = async () => {
    await buttonOf(page, 'settings.title.account').click()
    await page.getByRole('menuitem', { name: tApp('ai.user.signIn') }).click()
  }
  const mailedCode = () => service.users.mail.at(-1)!.code

  await openSignIn()
  await fieldOf(page, 'ai.auth.emailOrUser').waitFor()
  await page.keyboard.press('ControlOrMeta+Shift+a')
  await composerOf(page).waitFor()
  await openSignIn()
  await page.getByRole('tab', { name: tApp('ai.auth.tabRegister') }).click()
  await fieldOf(page, 'ai.auth.email').fill('ada@example.com')
  await buttonOf(page, 'ai.auth.sendCode').click()
  await page.getByText(tApp('ai.auth.msg.codeSent')).waitFor()
  await fieldOf(page, 'ai.auth.password').fill('forgotten')
  await enter('ai.auth.code', '0')
  await page.getByText(tApp('ai.auth.err.codeMismatch')).waitFor()
  await enter('ai.auth.code', mailedCode())

  await page.getByRole('button', { name: 'DeepSeek' }).waitFor()
  await say(page, 'Hello')
  await untilAnswered(page, 'Hello, Ada.')
  await avatar.click()
  await page.getByRole('menu').getByText('299 / 300').waitFor()
  await page.keyboard.press('Escape')

  const settings = await showSettings(page, 'account')
  await buttonOf(settings, 'ai.user.choosePlan').click()
  await settings.getByText('¥49').waitFor()
  await buttonOf(settings, 'ai.user.logout').click()
  await buttonOf(settings, 'ai.user.signIn').click()

  await buttonOf(page, 'ai.auth.forgotLink').click()
  await fieldOf(page, 'ai.auth.email').fill('ada@example.com')
  await buttonOf(page, 'ai.auth.sendCode').click()
  await page.getByText(tApp('ai.auth.msg.resetSent')).waitFor()
  await buttonOf(page, 'ai.auth.next').click()
  await fieldOf(page, 'ai.auth.forgotCode').fill(mailedCode())
  await fieldOf(page, 'ai.auth.newPassword').fill('remembered')
  await enter('ai.auth.confirmPassword', 'remembered')
  await enter('ai.auth.password', 'remembered')
  await page.getByText(tApp('ai.auth.verifyIdentity')).waitFor()
  await enter('ai.auth.emailCode', mailedCode())
  await avatar.waitFor()
  expect(pageErrors).toEqual([])
})
