/** The texts of the page, area by area. */
import { type Texts, textLookup } from './lookup.ts'

export const appTexts = {
  'app.title': ['Larkspan', 'Larkspan'],
} satisfies Texts

export type AppTextKey = keyof typeof appTexts
export const tApp = textLookup(appTexts)
