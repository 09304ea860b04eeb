/** The texts that the model clients and the agent's engine write for the user. */
import { joinTables } from '../json/joinTables.ts'
import { agentLanguage } from './agentLanguage.ts'
import { type Texts, type TextValues, textLookup } from './lookup.ts'
import { agentRunTexts } from './texts/agentRunTexts.ts'
import { modelCallTexts } from './texts/modelCallTexts.ts'
import { planTexts } from './texts/planTexts.ts'
import { subAgentTexts } from './texts/subAgentTexts.ts'
import { toolResultTexts } from './texts/toolResultTexts.ts'
import { webTexts } from './texts/webTexts.ts'

export const agentTexts = joinTables(
  agentRunTexts,
  modelCallTexts,
  planTexts,
  subAgentTexts,
  toolResultTexts,
  webTexts,
) satisfies Texts

export type AgentTextKey = keyof typeof agentTexts

const lookUp = textLookup(agentTexts)

/** What instructions to a model that are written in Chinese call the user's language. */
export const languageInChinese = (): string => (agentLanguage() === 'en' ? '英文' : '中文')

export const agentText = (key: AgentTextKey, values?: TextValues): string =>
  lookUp(key, agentLanguage(), values)
