/** The interpreters among which a software project may choose. */
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'

export const RUN_LANGUAGES = [
  { value: 'python', label: 'Python' },
  { value: 'node', label: 'Node.js' },
  { value: 'cpp', label: 'C/C++' },
  { value: 'rust', label: 'Rust' },
] as const

export type RunLanguage = (typeof RUN_LANGUAGES)[number]['value']

export interface InterpreterChoice {
  language: RunLanguage
  /** The empty text stands for automatic detection. */
  path: string
}

export type InterpreterLists = Record<
  RunLanguage,
  { items: { path: string; label: string; source?: string; venv?: unknown }[]; active: string }
>

/** "auto" where the user says which language it is; nothing for a type that no interpreter runs. */
export function interpreterLanguageForProjectType(type: string): RunLanguage | 'auto' | undefined {
  return type === 'generic' ? 'auto' : RUN_LANGUAGES.find(({ value }) => value === type)?.value
}

/** Nothing when the core process cannot list them. */
export async function listInterpreters(): Promise<InterpreterLists | undefined> {
  const lists = await roreruzOZI.interpreters.list().catch(ignoreFailure)
  return areLists(lists) ? lists : undefined
}

const areLists = (answer: unknown): answer is InterpreterLists =>
  isRecord(answer) && RUN_LANGUAGES.every(({ value }) => isRecord(answer[value]))
