/** The language in which the model clients, the agent's engine and what they run speak to the user. */
import type { Language } from './lookup.ts'

let userLanguage = (): Language => 'zh-CN'

/** None of them knows the user's language: their host says where to ask for it. */
export function setAgentLanguage(source: () => Language): void {
  userLanguage = source
}

export const agentLanguage = (): Language => userLanguage()
