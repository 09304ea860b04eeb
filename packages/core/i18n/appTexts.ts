/** The texts of the page, area by area. */

import { joinTables } from '../json/joinTables.ts'
import { type Texts, textLookup } from './lookup.ts'
import { accountTexts } from './texts/accountTexts.ts'
import { agentSettingsTexts } from './texts/agentSettingsTexts.ts'
import { agentsTexts } from './texts/agentsTexts.ts'
import { buildTexts } from './texts/buildTexts.ts'
import { chatCardTexts } from './texts/chatCardTexts.ts'
import { chatStepTexts } from './texts/chatStepTexts.ts'
import { chatTexts } from './texts/chatTexts.ts'
import { commandTexts } from './texts/commandTexts.ts'
import { consentTexts } from './texts/consentTexts.ts'
import { customModelTexts } from './texts/customModelTexts.ts'
import { editorTexts } from './texts/editorTexts.ts'
import { explorerTexts } from './texts/explorerTexts.ts'
import { gitSharedTexts } from './texts/gitSharedTexts.ts'
import { gitTexts } from './texts/gitTexts.ts'
import { mcpTexts } from './texts/mcpTexts.ts'
import { newProjectTexts } from './texts/newProjectTexts.ts'
import { pluginManagerTexts } from './texts/pluginManagerTexts.ts'
import { pluginPanelTexts } from './texts/pluginPanelTexts.ts'
import { productTexts } from './texts/productTexts.ts'
import { runTexts } from './texts/runTexts.ts'
import { scheduleTexts } from './texts/scheduleTexts.ts'
import { serialTexts } from './texts/serialTexts.ts'
import { settingsTexts } from './texts/settingsTexts.ts'
import { sharedTexts } from './texts/sharedTexts.ts'
import { shippedPluginTexts } from './texts/shippedPluginTexts.ts'
import { simulatorTexts } from './texts/simulatorTexts.ts'
import { skillTexts } from './texts/skillTexts.ts'
import { symbolSearchTexts } from './texts/symbolSearchTexts.ts'
import { taskEditorTexts } from './texts/taskEditorTexts.ts'
import { toolchainTexts } from './texts/toolchainTexts.ts'
import { updateTexts } from './texts/updateTexts.ts'
import { voiceTexts } from './texts/voiceTexts.ts'
import { workbenchTexts } from './texts/workbenchTexts.ts'

export const appTexts = joinTables(
  sharedTexts,
  consentTexts,
  customModelTexts,
  editorTexts,
  chatTexts,
  chatStepTexts,
  chatCardTexts,
  workbenchTexts,
  settingsTexts,
  commandTexts,
  skillTexts,
  agentSettingsTexts,
  voiceTexts,
  accountTexts,
  runTexts,
  updateTexts,
  explorerTexts,
  newProjectTexts,
  buildTexts,
  agentsTexts,
  toolchainTexts,
  pluginPanelTexts,
  shippedPluginTexts,
  pluginManagerTexts,
  mcpTexts,
  scheduleTexts,
  taskEditorTexts,
  serialTexts,
  symbolSearchTexts,
  simulatorTexts,
  productTexts,
  gitSharedTexts,
  gitTexts,
) satisfies Texts

export type AppTextKey = keyof typeof appTexts
export const tApp = textLookup(appTexts)
