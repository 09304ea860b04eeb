/** What runs a software project. */

export const RUN_LANGUAGES = ['python', 'node', 'cpp', 'rust'] as const
export type RunLanguage = (typeof RUN_LANGUAGES)[number]

export const LANGUAGE_LABELS: Record<RunLanguage, string> = {
  python: 'Python',
  node: 'Node.js',
  cpp: 'C/C++',
  rust: 'Rust',
}

export const isRunLanguage = (value: unknown): value is RunLanguage =>
  RUN_LANGUAGES.some((language) => language === value)

/** An interpreter or a compiler. */
export interface InterpreterEntry {
  path: string
  label: string
  version: string
  /** In a list: detected, or stored by the user. For a project: detected, the user's choice, or its own environment. */
  source: 'auto' | 'manual' | 'user' | 'venv'
  venv?: boolean
}

export interface InterpreterList {
  items: InterpreterEntry[]
  /** The path of the user's choice; null leaves the choice to the program. */
  active: string | null
}

export interface RunCommandInfo {
  /** Written for the terminal's shell. */
  command: string
  typeLabel: string
  available: boolean
  executable: string | null
  /** What to install; empty when available. */
  missingHint: string
}
