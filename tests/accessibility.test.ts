/** Can everybody use the screens, also without a mouse, with a screen reader or with weak eyes? */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { modelSettings } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'
import { visitScreens } from './support/visitScreens.ts'

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
/** So that no colour is measured halfway from one theme to the other. */
const NO_TRANSITIONS = '* { transition: none !important }'

/** What shuts somebody out, as "rule: element". */
async function seriousFaults(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate<AxeResults>(
    `axe.run(document, { resultTypes: ['violations'], iframes: false })`,
  )
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(' ')}`))
}

test('no screen shuts anybody out, in either theme', { timeout: 480_000 }, async () => {
  await using model = await startModelServer(() => ({
    say: 'A semicolon is missing:\n\n```cpp\ndelay(500);\n```',
  }))
  const app = await testApp({ settings: { theme: 'light', extra: modelSettings(model.url) } })
  const { page, pageErrors } = app
  await page.evaluate(AXE)
  await page.addStyleTag({ content: NO_TRANSITIONS })

  await visitScreens(app, async (screen) => {
    for (const [theme, other] of ['light dark', 'dark light'].map((pair) => pair.split(' '))) {
      // More than once, as the editor's lines take their new colours a little later.
      const faults = () => seriousFaults(page)
      await expect.poll(faults, { message: `${screen}, ${theme}`, timeout: 5_000 }).toEqual([])
      // Not a click: a dialog may lie over the status bar.
      await page.getByTitle(tApp('status.switchTheme', 'en', { theme: other! })).dispatchEvent('click')
      await page.locator(`html[data-theme=${other}]`).waitFor()
    }
  })
  expect(pageErrors).toEqual([])
})
