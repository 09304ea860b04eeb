import { startAccountServer } from '@larkspan/account-server/startAccountServer.ts'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { expect, test } from 'vitest'
import { chatButton, chatOf, composerOf } from './support/chatActions.ts'
import { buttonOf, fieldOf } from './support/settingsActions.ts'
import { testApp } from './support/testApp.ts'

test('what is dictated goes out as 16 kHz WAV and lands at the caret; Escape drops a recording', async () => {
  let heard: string | Promise<string> = ' red\n'
  await using service = await startAccountServer({ transcribe: () => heard })
  service.users.signInAs('ada@example.com', 'secret')
  const { page, pageErrors } = await testApp({ settings: { extra: { accountApiBase: service.url } } })
  // Before the sign-in nothing is recorded that nobody would take.
  await chatButton(page, 'ai.voice.ready').click()
  await fieldOf(page, 'ai.auth.emailOrUser').fill('ada')
  await fieldOf(page, 'ai.auth.password').fill('secret')
  await page.keyboard.press('Enter')
  const recordASecond = async () => {
    await chatButton(page, 'ai.voice.ready').click()
    await chatOf(page)
      .getByText(/^0:(?!00)\d\d$/)
      .waitFor()
  }

  await composerOf(page).fill('Blink the  LED')
  for (const _ of ' LED') await page.keyboard.press('ArrowLeft')
  await recordASecond()
  await page.keyboard.press('Escape')
  await recordASecond()
  await page.keyboard.press('Enter')
  await chatButton(page, 'ai.voice.ready').waitFor()
  expect(await composerOf(page).textContent()).toBe('Blink the red LED')

  const sent = service.requests.filter(({ route }) => route === 'POST /ai/transcribe')
  expect(sent).toHaveLength(1)
  const { bytes: wav, headers } = sent[0]!
  expect([wav.readUInt16LE(22), wav.readUInt32LE(24), wav.readUInt32LE(40)]).toEqual([
    1,
    16_000,
    wav.length - 44,
  ])
  expect(Number(headers['x-audio-duration-ms'])).toBe(Math.round((wav.length - 44) / 32))
  expect(wav.subarray(44).some((byte) => byte !== 0)).toBe(true)

  // Whoever goes on elsewhere meanwhile keeps the keyboard, or their next Enter would send the message.
  const late = Promise.withResolvers<string>()
  heard = late.promise
  await recordASecond()
  await page.keyboard.press('Enter')
  await chatOf(page).getByText(tApp('ai.voice.recognizing')).waitFor()
  await page.keyboard.press('ControlOrMeta+Shift+m')
  const field = page.getByPlaceholder(tApp('monitor.placeholder'))
  await field.click()
  await page.keyboard.type('fa')
  late.resolve('now')
  await composerOf(page).getByText('Blink the red LEDnow').waitFor()
  await page.keyboard.type('st')
  expect(await field.inputValue()).toBe('fast')
  expect(pageErrors).toEqual([])
})

test('without an account service nothing of it is offered, and the microphone leads to the other services', async () => {
  const { page } = await testApp()
  await chatButton(page, 'ai.voice.unconfigured').click()
  await fieldOf(page, 'voice.service').click()
  await page.getByRole('option', { name: tApp('voice.service.dashscope') }).waitFor()
  const ofAccount = page
    .getByRole('option', { name: tApp('voice.service.account') })
    .or(page.getByRole('tab', { name: tApp('settings.section.account') }))
    .or(buttonOf(page, 'settings.title.account'))
  expect(await ofAccount.count()).toBe(0)

  await page.getByRole('option', { name: tApp('voice.service.dashscope') }).click()
  await fieldOf(page, 'voice.key').fill('sk-speech')
  await buttonOf(page, 'common.close').last().click()
  await chatButton(page, 'ai.voice.ready').waitFor()
  expect(await page.evaluate(() => roreruzOZI.config.getAll())).toMatchObject({
    sttProtocol: 'dashscope',
    sttModel: 'qwen3-asr-flash',
    sttApiKey: 'sk-speech',
  })
})
