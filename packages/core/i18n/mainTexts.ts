/** The texts that the core process writes for the user, area by area. */

import { joinTables } from '../json/joinTables.ts'
import { type Texts, textLookup } from './lookup.ts'
import { accountMessages } from './texts/accountMessages.ts'
import { arduinoCliMessages } from './texts/arduinoCliMessages.ts'
import { attachmentMessages } from './texts/attachmentMessages.ts'
import { backendMessages } from './texts/backendMessages.ts'
import { backgroundMessages } from './texts/backgroundMessages.ts'
import { buildMessages } from './texts/buildMessages.ts'
import { changeMessages } from './texts/changeMessages.ts'
import { commandToolMessages } from './texts/commandToolMessages.ts'
import { conversationToolMessages } from './texts/conversationToolMessages.ts'
import { fileToolMessages } from './texts/fileToolMessages.ts'
import { gitMessages } from './texts/gitMessages.ts'
import { gitSharedTexts } from './texts/gitSharedTexts.ts'
import { isolationMessages } from './texts/isolationMessages.ts'
import { managementToolMessages } from './texts/managementToolMessages.ts'
import { mcpMessages } from './texts/mcpMessages.ts'
import { memoryMessages } from './texts/memoryMessages.ts'
import { mqttMessages } from './texts/mqttMessages.ts'
import { pluginMarketMessages } from './texts/pluginMarketMessages.ts'
import { pluginMessages } from './texts/pluginMessages.ts'
import { pluginToolMessages } from './texts/pluginToolMessages.ts'
import { productMessages } from './texts/productMessages.ts'
import { projectMessages } from './texts/projectMessages.ts'
import { proposalMessages } from './texts/proposalMessages.ts'
import { scheduleMessages } from './texts/scheduleMessages.ts'
import { scheduleToolMessages } from './texts/scheduleToolMessages.ts'
import { serialMessages } from './texts/serialMessages.ts'
import { settingsMessages } from './texts/settingsMessages.ts'
import { sharedTexts } from './texts/sharedTexts.ts'
import { simulatorMessages } from './texts/simulatorMessages.ts'
import { turnMessages } from './texts/turnMessages.ts'
import { workbenchMessages } from './texts/workbenchMessages.ts'

export const mainTexts = joinTables(
  sharedTexts,
  accountMessages,
  arduinoCliMessages,
  attachmentMessages,
  backendMessages,
  backgroundMessages,
  buildMessages,
  commandToolMessages,
  conversationToolMessages,
  fileToolMessages,
  gitMessages,
  gitSharedTexts,
  changeMessages,
  isolationMessages,
  managementToolMessages,
  memoryMessages,
  mcpMessages,
  mqttMessages,
  pluginMarketMessages,
  pluginMessages,
  pluginToolMessages,
  productMessages,
  projectMessages,
  proposalMessages,
  scheduleMessages,
  scheduleToolMessages,
  serialMessages,
  simulatorMessages,
  settingsMessages,
  workbenchMessages,
  turnMessages,
) satisfies Texts

export type MainTextKey = keyof typeof mainTexts
export const tMain = textLookup(mainTexts)
