import type { Result } from '@larkspan/core/result.ts'
import {
  type InterpreterList,
  isRunLanguage,
  RUN_LANGUAGES,
  type RunLanguage,
} from '@larkspan/core/types/interpreters.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { validateProjectPath } from '../project/trust.ts'
import { detectSystemInterpreters } from './detectInterpreters.ts'
import {
  addInterpreter,
  mergeLangInterpreters,
  removeInterpreter,
  resolveInterpreterForProject,
  setActiveInterpreter,
} from './interpreterChoices.ts'
import { resolveRunCommand } from './resolveRunCommand.ts'

export const interpreterHandlers = {
  'interpreters:detectAll': () => byLanguage(detectSystemInterpreters),
  'interpreters:list': () => byLanguage(mergeLangInterpreters),
  'interpreters:add': ({ lang, path }) => change(lang, path, addInterpreter),
  'interpreters:remove': ({ lang, path }) => change(lang, path, removeInterpreter),
  'interpreters:setActive': ({ lang, path = '' }) => change(lang, path, setActiveInterpreter),
  'interpreters:resolveForProject': ({ lang, projectPath }) =>
    isRunLanguage(lang)
      ? resolveInterpreterForProject(lang, projectPath && validateProjectPath(projectPath))
      : null,
  'project:detectRunCommand': ({ projectPath, projectType = '' }) =>
    resolveRunCommand(projectType, validateProjectPath(projectPath)),
} satisfies SomeHandlers

async function byLanguage<T>(find: (lang: RunLanguage) => Promise<T>): Promise<Record<RunLanguage, T>> {
  const pairs = await Promise.all(RUN_LANGUAGES.map(async (lang) => [lang, await find(lang)]))
  return Object.fromEntries(pairs)
}

async function change(
  lang: string,
  path: string,
  make: (lang: RunLanguage, path: string) => Result | Promise<Result>,
): Promise<Result<{ lang: InterpreterList }>> {
  if (!isRunLanguage(lang)) return { ok: false, error: say('interpreters.unknownLanguage') }
  const result = await make(lang, path.trim())
  if (!result.ok) return result
  sendToPage('config:changed', { key: 'interpreters' })
  return { ok: true, lang: await mergeLangInterpreters(lang) }
}
