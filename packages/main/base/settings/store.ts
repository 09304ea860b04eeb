/** The settings: read once at start-up, held in memory, written 100 ms after the last change. */

import { type Language, languageOfLocale } from '@larkspan/core/i18n/lookup.ts'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { AppConfig, StoredProvider } from '@larkspan/core/settings/AppConfig.ts'
import { readSetting, type Settings } from '@larkspan/core/settings/settings.ts'
import type { Secrets } from '@larkspan/shell/types.ts'
import { sendToPage, untilPageListens } from '../events.ts'
import { defaultWorkspacePath, getConfigPath } from '../folders.ts'
import { readConfigFile, writeConfigFile } from './configFile.ts'

const SAVE_DELAY_MS = 100
const SAME_NOTICE_PAUSE_MS = 30_000

const defaults = (): AppConfig => ({ providers: [], activeProvider: null, extra: {} })

let config = defaults()
let keepsSecrets = true
let isLocked = false
/** Absent until `initConfig`, so that defaults never replace a file that nobody has read. */
let writeToDisk: (() => void) | undefined
let hasUnsavedChanges = false
let saveTimer: NodeJS.Timeout | undefined
let persistError = ''
let lastNotice = { message: '', at: 0 }

/**
 * Loads the settings. Without `secrets` (no key store) they are later written without keys and tokens. Answers where the
 * settings lie that were lost to a damaged file, if there was one.
 */
export function initConfig(secrets: Secrets | undefined): string | undefined {
  keepsSecrets = secrets !== undefined
  const path = getConfigPath()
  const reading = readConfigFile(path, secrets)
  isLocked = reading.kind === 'protected' && reading.reason === 'settings.keyMissing'
  config = reading.kind === 'read' ? reading.config : { ...defaults(), language: systemLanguage() }
  writeToDisk = () => {
    const language = languageOfLocale(config.language)
    if (reading.kind === 'protected') throw new Error(tMain(reading.reason, language))
    try {
      writeConfigFile(path, config, secrets)
    } catch (error) {
      throw new Error(tMain('settings.diskTrouble', language, { error: errorText(error) }))
    }
  }
  if (!secrets) console.warn('[Config] No key store: API keys and tokens are kept for this run only')
  // A file that may not be written is told of at once, before the user changes what will not be kept.
  if (reading.kind !== 'read') saveSoon()
  return reading.kind === 'protected' ? reading.backup : undefined
}

export const getTheme = (): string => config.theme ?? readSetting('theme', undefined)
export const setTheme = (theme: string): void => change({ theme })
export const getLanguage = (): string => config.language ?? readSetting('language', undefined)
export const setLanguage = (language: string): void => change({ language })

type ExtraKey = Exclude<keyof Settings, 'theme' | 'language'>

/** A named setting, or its default. It may be the stored value itself: change a copy, and store that with `setExtra`. */
export const getExtra = <Key extends ExtraKey>(key: Key): Settings[Key] => readSetting(key, config.extra[key])
export const setExtra = <Key extends ExtraKey>(key: Key, value: Settings[Key]): void =>
  storeUnchecked(key, value)

/** The named settings as they are stored, for keys that are made up while the program runs. */
export const getAllExtra = (): Readonly<Record<string, unknown>> => config.extra
export const storeUnchecked = (key: string, value: unknown): void =>
  change({ extra: { ...config.extra, [key]: value } })

export const getProviders = (): StoredProvider[] => config.providers
export const getActiveProvider = (): string | null => config.activeProvider
export const setActiveProvider = (activeProvider: string): void => change({ activeProvider })

/** Replaces the entry of the same type. The first provider becomes the active one. */
export function addProvider(provider: StoredProvider): void {
  change({
    providers: [...providersOtherThan(provider.type), provider],
    activeProvider: config.activeProvider || provider.type,
  })
}

export function removeProvider(type: string): void {
  const providers = providersOtherThan(type)
  const activeProvider = config.activeProvider === type ? (providers[0]?.type ?? null) : config.activeProvider
  change({ providers, activeProvider })
}

/** The saved workspace. The one in use may be another: see `project/trust.ts`. */
export const getWorkspacePath = (): string => getExtra('workspacePath').trim() || defaultWorkspacePath()
export const setWorkspacePath = (path: string): void => setExtra('workspacePath', path)

/** Whether the file is encrypted, and its key out of reach. */
export const areSettingsLocked = (): boolean => isLocked

/** Whether keys and passwords are still there after the next start. */
export const doSecretsLast = (): boolean => keepsSecrets

/** Why the last write failed; empty when it did not. */
export const getConfigPersistError = (): string => persistError

/** Writes what is unsaved at once. A failure is told to the page, and the next change tries again. */
export function flushConfigSave(): void {
  clearTimeout(saveTimer)
  if (!hasUnsavedChanges || !writeToDisk) return
  try {
    writeToDisk()
    hasUnsavedChanges = false
    persistError = ''
  } catch (error) {
    persistError = errorText(error)
    console.warn('[Config] save() 写盘失败（配置没有落盘）:', persistError)
    void notifyPersistFailed(persistError)
  }
}

function change(fields: Partial<AppConfig>): void {
  config = { ...config, ...fields }
  saveSoon()
}

function saveSoon(): void {
  hasUnsavedChanges = true
  clearTimeout(saveTimer)
  saveTimer = setTimeout(flushConfigSave, SAVE_DELAY_MS)
}

async function notifyPersistFailed(message: string): Promise<void> {
  if (message === lastNotice.message && Date.now() - lastNotice.at < SAME_NOTICE_PAUSE_MS) return
  lastNotice = { message, at: Date.now() }
  await untilPageListens()
  sendToPage('config:persistFailed', { message })
}

const providersOtherThan = (type: string) => config.providers.filter((provider) => provider.type !== type)

function systemLanguage(): Language {
  const { LC_ALL, LC_MESSAGES, LANG } = process.env
  return languageOfLocale(LC_ALL || LC_MESSAGES || LANG || Intl.DateTimeFormat().resolvedOptions().locale)
}
