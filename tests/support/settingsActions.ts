/** The Settings dialog, as its user has it. */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Locator, Page } from 'playwright-core'

type Section<Key = AppTextKey> = Key extends `settings.section.${infer Name}` ? Name : never

/** Opens the dialog, unless it is open, and answers it with the section shown. */
export async function showSettings(page: Page, section: Section): Promise<Locator> {
  const dialog = page.getByRole('dialog', { name: tApp('settings.title') })
  if (!(await dialog.isVisible())) await buttonOf(page.getByRole('banner'), 'toolbar.settings').click()
  await dialog.getByRole('tab', { name: tApp(`settings.section.${section}`), exact: true }).click()
  return dialog
}

export const buttonOf = (scope: Page | Locator, key: AppTextKey): Locator =>
  scope.getByRole('button', { name: tApp(key), exact: true })

export const fieldOf = (scope: Page | Locator, key: AppTextKey): Locator =>
  scope.getByLabel(tApp(key), { exact: true })
