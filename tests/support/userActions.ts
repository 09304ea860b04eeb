/** What a user does again and again, in either language. */
import { basename } from 'node:path'
import type { FrameLocator, Page } from 'playwright-core'

const CHOOSER = 'iframe[name=chooser]'

export const chooserOf = (page: Page): FrameLocator => page.frameLocator(CHOOSER)

/** Types a path into the chooser that is opening, presses Enter, and waits until it has closed. */
export async function choose(page: Page, path: string): Promise<void> {
  await chooserOf(page).locator('#path').fill(path)
  await closeChooserWith(page, 'Enter')
}

export async function closeChooserWith(page: Page, key: 'Enter' | 'Escape'): Promise<void> {
  // Not awaited: when the frame goes before the key is up again, the browser never confirms the key.
  page.keyboard.press(key).catch(() => {})
  await page.locator(CHOOSER).waitFor({ state: 'detached' })
  // Else the next one would count as held down, which the page drops.
  await page.keyboard.up(key)
}

/** Opens a folder as the project, from the keyboard, and waits until the explorer shows it. */
export async function openProject(page: Page, folder: string): Promise<void> {
  await page.keyboard.press('ControlOrMeta+o')
  await choose(page, folder)
  await page.getByText(basename(folder), { exact: true }).first().waitFor()
}

/** Types at the end of the file that the editor shows. */
export async function typeAtEnd(page: Page, text: string): Promise<void> {
  await page.locator('.monaco-editor .view-lines').first().click()
  await page.keyboard.press('ControlOrMeta+End')
  await page.keyboard.insertText(text)
}
