/** What a user does and sees in the code editor. */
import type { Locator, Page } from 'playwright-core'

export const tabOf = (page: Page, name: string): Locator => page.locator('.editor-tab', { hasText: name })

/** Opens a file by a click in the explorer. */
export async function showFile(page: Page, name: string): Promise<void> {
  await page.getByRole('treeitem', { name }).click()
  await tabOf(page, name).and(page.locator('[aria-selected=true]')).waitFor()
}

/** The lines on the screen, from the top. Monaco keeps them in no order, and draws blanks as no-break spaces. */
export function shownText(page: Page): Promise<string> {
  return page.locator('.code-editor .view-line').evaluateAll((lines) =>
    lines
      .sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
      .map((line) => line.textContent.replaceAll('\u00a0', ' '))
      .join('\n'),
  )
}

/** Puts the caret with the keys; both count from 1. */
export async function moveCaret(page: Page, line: number, column: number): Promise<void> {
  await page.locator('.code-editor .view-lines').click()
  await page.keyboard.press('ControlOrMeta+Home')
  for (let step = 1; step < line; step++) await page.keyboard.press('ArrowDown')
  for (let step = 1; step < column; step++) await page.keyboard.press('ArrowRight')
}
