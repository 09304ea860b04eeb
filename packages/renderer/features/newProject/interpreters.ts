/** The interpreters among which a software project may choose. */
import { isRunLanguage, type RunLanguage } from '@larkspan/core/types/interpreters.ts'

export interface InterpreterChoice {
  language: RunLanguage
  /** The empty text stands for automatic detection. */
  path: string
}

/** "auto" where the user says which language it is; nothing for a type that no interpreter runs. */
export function interpreterLanguageForProjectType(type: string): RunLanguage | 'auto' | undefined {
  if (type === 'generic') return 'auto'
  return isRunLanguage(type) ? type : undefined
}
