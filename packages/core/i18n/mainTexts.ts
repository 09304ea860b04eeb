/** The texts that the core process writes for the user, area by area. */
import { type Texts, textLookup } from './lookup.ts'
import { missingTexts } from './texts/missing.ts'
import { pluginMessages } from './texts/pluginMessages.ts'
import { projectMessages } from './texts/projectMessages.ts'
import { settingsMessages } from './texts/settingsMessages.ts'

export const mainTexts = {
  ...missingTexts,
  ...pluginMessages,
  ...projectMessages,
  ...settingsMessages,
} satisfies Texts

export type MainTextKey = keyof typeof mainTexts
export const tMain = textLookup(mainTexts)
