/** A chat with a scripted model, as its user has it. */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Locator, Page } from 'playwright-core'

/** The `extra` settings of a user whose chosen model answers at this address. */
export function modelSettings(baseURL: string, provider = 'custom') {
  const model = {
    id: 'custom_1',
    provider,
    model: 'scripted',
    apiKey: 'sk-secret',
    label: 'Scripted',
    baseURL,
  }
  return { customModels: [model], activeModelId: model.id }
}

export const chatOf = (page: Page): Locator => page.getByRole('region', { name: tApp('ai.column.label') })

export const composerOf = (page: Page): Locator => page.getByRole('textbox', { name: tApp('ai.input.label') })

export const chatButton = (page: Page, key: AppTextKey): Locator =>
  chatOf(page).getByRole('button', { name: tApp(key), exact: true })

export async function say(page: Page, text: string): Promise<void> {
  await composerOf(page).fill(text)
  // Not to whatever has the focus: a terminal that has just opened may take it meanwhile.
  await composerOf(page).press('Enter')
}

/** Waits until the newest reply holds the words and its turn is over. */
export async function untilAnswered(page: Page, words: string): Promise<void> {
  await chatOf(page).getByRole('article').last().getByText(words).first().waitFor()
  await chatButton(page, 'ai.input.send').waitFor()
}
