/** Who works in English reads English: in the page, in the steps of the chat and in the files that the program writes. */
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { modelSettings } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'
import { visitScreens } from './support/visitScreens.ts'

/** Each text, tooltip and label with a Chinese letter. */
const chineseOn = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const han = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u
    const attributes = ['title', 'aria-label', 'placeholder', 'alt', 'value']
    const shown = [...document.querySelectorAll('body *:not(script, style)')].flatMap(
      (element) => [
        ...[...element.childNodes].filter((node) => node.nodeType === 3).map((node) => node.textContent ?? ''),
        ...attributes.map((name) => element.getAttribute(name) ?? ''),
      ],
    )
    return shown.filter((text) => han.test(text))
  })

test('no screen shows Chinese', { timeout: 480_000 }, async () => {
  await using model = await startModelServer(() => ({ say: 'A semicolon is missing.' }))
  const app = await testApp({ settings: { extra: modelSettings(model.url) } })
  const found: Record<string, string[]> = {}
  await visitScreens(app, async (screen) => {
    const texts = await chineseOn(app.page)
    if (texts.length > 0) found[screen] = texts
  })
  expect(found).toEqual({})
})
