import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import { expect, test } from 'vitest'
import { shownText, tabOf } from './support/editorActions.ts'
import { testApp } from './support/testApp.ts'
import { openProject } from './support/userActions.ts'

const text = (key: AppTextKey) => tApp(key, 'en')

test('a symbol of the open project is found by a part of its name, and leads to its line', async () => {
  const { page, home, pageErrors } = await testApp({ settings: { language: 'en' } })
  const dialog = page.getByRole('dialog', { name: text('ai.symbolSearch.title') })
  async function search(query: string) {
    await page.getByRole('button', { name: text('toolbar.searchSymbols') }).click()
    await page.keyboard.type(query)
  }

  await search('pump')
  await dialog.getByText(text('ai.symbolSearch.noProject')).waitFor()
  await page.keyboard.press('Escape')

  const files = { 'main.py': 'def pump(): pass', 'lib/Motor.cpp': '\nvoid Motor::pumpWater() {}' }
  const folder = home.makeProject('Garden', files)
  await openProject(page, folder)
  await expect
    .poll(() => page.evaluate((path) => roreruzOZI.ai.querySymbols(path, 'pump'), folder))
    .toMatchObject({ symbols: { length: 2 } })
  await search('pump')
  await dialog.getByText('lib/Motor.cpp:2').waitFor()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await tabOf(page, 'Motor.cpp').waitFor()
  await page.locator('.code-editor:focus-within').waitFor()
  await page.keyboard.type('inline ')
  await expect.poll(() => shownText(page)).toBe('\ninline void Motor::pumpWater() {}')
  expect([await dialog.count(), pageErrors]).toEqual([0, []])
})
