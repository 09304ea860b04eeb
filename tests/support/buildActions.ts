/** What a user does to build a sketch, in the English interface. */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Locator, Page } from 'playwright-core'

export const outputTab = (page: Page): Locator => page.getByRole('tabpanel', { name: tApp('panel.output') })

export const toolbarButton = (page: Page, name: string): Locator =>
  page.locator('.toolbar').getByRole('button', { name, exact: true })

/** Shows a plugin's panel in the left column, if it is not there yet. */
export async function showPluginPanel(page: Page, name = 'Arduino CLI'): Promise<void> {
  const tab = page.getByRole('tab', { name })
  if ((await tab.getAttribute('aria-selected')) !== 'true') await tab.click()
}

/** Opens a drop-down of the device panel and picks an entry, after a search when one is given. */
export async function pickDevice(
  page: Page,
  selector: string,
  entry: string | RegExp,
  search?: string,
): Promise<void> {
  await page.getByRole('combobox', { name: selector, exact: true }).click()
  if (search) await page.locator('.ui-select__search input').fill(search)
  await page.getByRole('option', { name: entry, exact: true }).click()
}

export async function pickBoard(page: Page, name: string): Promise<void> {
  await showPluginPanel(page)
  await pickDevice(page, tApp('plugin.arduino.board'), name, name)
}

/** Presses Compile or Upload, waits for the end, and answers the headline of the output tab. */
export async function build(page: Page, button: 'Compile' | 'Upload'): Promise<string> {
  await toolbarButton(page, button).click()
  return verdict(page)
}

export function verdict(page: Page): Promise<string> {
  const headline = outputTab(page).locator('.compile__state:is(.is-success, .is-error, .is-cancelled) > span')
  return headline.innerText({ timeout: 90_000 })
}

/** What the tools wrote, unfolded if need be. */
export async function verboseOutput(page: Page): Promise<string> {
  const heading = page.getByRole('button', { name: tApp('compile.verbose') })
  if ((await heading.getAttribute('aria-expanded')) === 'false') await heading.click()
  const blocks = page.locator('.raw-output > div')
  await blocks.first().waitFor()
  return (await blocks.allTextContents()).join('\n')
}
