/** The interpreters that the user has added or chosen, which the setting `interpreters` keeps. */
import { fields, flag, maybe, oneOf, orElse, soundEntries, text } from '@larkspan/core/json/checks.ts'
import type { Result } from '@larkspan/core/result.ts'
import type { InterpreterEntry, InterpreterList, RunLanguage } from '@larkspan/core/types/interpreters.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import {
  detectProjectVenv,
  detectSystemInterpreters,
  findInterpreterPaths,
  makeLabel,
  probeInterpreter,
  withoutDoubles,
} from './detectInterpreters.ts'

const storedItem = fields({
  path: text,
  label: maybe(text),
  version: orElse(text, ''),
  source: orElse(oneOf('manual', 'auto', 'user', 'venv'), 'auto'),
  venv: maybe(flag),
})
const storedList = orElse(fields({ items: soundEntries(storedItem), active: orElse(text, null) }), {
  items: [],
  active: null,
})

/** The user's own, then those that are detected now. What was once detected is stored too, and may be gone. */
export async function mergeLangInterpreters(lang: RunLanguage): Promise<InterpreterList> {
  const detected = await detectSystemInterpreters(lang)
  const { items, active } = readStored(lang)
  const isFound = (path: string) => detected.some((found) => found.path === path)
  const own = items.filter(({ source, path }) => source === 'manual' || (path === active && !isFound(path)))
  return tidy([...own, ...detected], active)
}

export async function addInterpreter(lang: RunLanguage, path: string): Promise<Result> {
  if (!path) return { ok: false, error: say('interpreters.noPath') }
  if (!isFile(path)) return { ok: false, error: say('interpreters.noFile', { path }) }
  const added = await probeInterpreter(lang, path, 'manual')
  const { items, active } = readStored(lang)
  if (items.some((item) => item.path === path && item.source === 'manual'))
    return { ok: false, error: say('interpreters.known') }
  return store(lang, [...items.filter((item) => item.path !== path), added], active)
}

export function removeInterpreter(lang: RunLanguage, path: string): Result {
  const { items, active } = readStored(lang)
  return store(
    lang,
    items.filter((item) => item.path !== path),
    active,
  )
}

/** A detected one is stored from then on. A path that is not listed leaves the choice to the program again. */
export async function setActiveInterpreter(lang: RunLanguage, path: string): Promise<Result> {
  const isDetected = (await findInterpreterPaths(lang)).includes(path)
  const chosen = isDetected ? [await probeInterpreter(lang, path, 'manual')] : []
  return store(lang, [...readStored(lang).items, ...chosen], path)
}

/** The user's choice, else the project's own environment. */
export function chosenInterpreter(lang: RunLanguage, projectDir?: string): InterpreterEntry | undefined {
  const { items, active } = readStored(lang)
  const chosen = items.find(({ path }) => path === active)
  if (chosen) return { ...chosen, source: 'user' }
  return lang === 'python' && projectDir ? detectProjectVenv(projectDir) : undefined
}

/** That one, else the first that is detected. */
export async function resolveInterpreterForProject(
  lang: RunLanguage,
  projectDir?: string,
): Promise<InterpreterEntry | null> {
  const chosen = chosenInterpreter(lang, projectDir)
  if (chosen) return chosen
  const [first] = await findInterpreterPaths(lang)
  return first ? probeInterpreter(lang, first, 'auto') : null
}

function readStored(lang: RunLanguage): InterpreterList {
  const { items, active } = storedList(getExtra('interpreters')[lang])
  return {
    items: items.map((item) => ({ ...item, label: item.label ?? makeLabel(lang, item.version, item.path) })),
    active,
  }
}

function store(lang: RunLanguage, items: InterpreterEntry[], active: string | null): Result {
  setExtra('interpreters', { ...getExtra('interpreters'), [lang]: tidy(items, active) })
  return { ok: true }
}

function tidy(entries: InterpreterEntry[], active: string | null): InterpreterList {
  const items = withoutDoubles(entries.filter(({ path }) => path !== ''))
  return { items, active: items.some(({ path }) => path === active) ? active : null }
}
