/** The texts of the page, area by area. */
import { type Texts, textLookup } from './lookup.ts'
import { buildTexts } from './texts/build.ts'
import { editorTexts } from './texts/editor.ts'
import { explorerTexts } from './texts/explorer.ts'
import { gitTexts } from './texts/git.ts'
import { newProjectTexts } from './texts/newProject.ts'
import { pluginPanelTexts } from './texts/pluginPanel.ts'
import { serialTexts } from './texts/serialTexts.ts'
import { toolchainTexts } from './texts/toolchain.ts'
import { workbenchTexts } from './texts/workbench.ts'

export const appTexts = {
  ...editorTexts,
  ...workbenchTexts,
  ...explorerTexts,
  ...newProjectTexts,
  ...buildTexts,
  ...toolchainTexts,
  ...pluginPanelTexts,
  ...serialTexts,
  ...gitTexts,
} satisfies Texts

export type AppTextKey = keyof typeof appTexts
export const tApp = textLookup(appTexts)
