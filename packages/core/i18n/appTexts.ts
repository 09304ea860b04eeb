/** The texts of the page, area by area. */
import { type Texts, textLookup } from './lookup.ts'
import { editorTexts } from './texts/editor.ts'
import { explorerTexts } from './texts/explorer.ts'
import { newProjectTexts } from './texts/newProject.ts'
import { workbenchTexts } from './texts/workbench.ts'

export const appTexts = {
  ...editorTexts,
  ...workbenchTexts,
  ...explorerTexts,
  ...newProjectTexts,
} satisfies Texts

export type AppTextKey = keyof typeof appTexts
export const tApp = textLookup(appTexts)
