/** The page's copy of the user's settings. Select from `preferences`; change one only with `setPreference`. */
import { languageOfLocale } from '@larkspan/core/i18n/lookup.ts'
import { asFailure, type Result } from '@larkspan/core/result.ts'
import {
  isPageSetting,
  type PageSettingKey,
  type PageSettings,
  readPageSettings,
  readSetting,
} from '@larkspan/core/settings/settings.ts'
import { bridge } from '../bridge.ts'
import { ignoreFailure } from '../kit/ignoreFailure.ts'
import { makeStore } from '../kit/makeStore.ts'

/** The core has written language and theme into the document, so that the first picture has the right ones. */
const { lang, dataset } = globalThis.document?.documentElement ?? {}

export const preferences = makeStore<PageSettings>(() =>
  readPageSettings({ language: languageOfLocale(lang), theme: dataset?.theme }),
)

/** Shows the value at once and stores it; one that the core refuses is taken back. Never rejects. */
export async function setPreference<Key extends PageSettingKey>(
  key: Key,
  value: PageSettings[Key],
): Promise<Result> {
  const before = preferences.getState()[key]
  preferences.setState({ [key]: value })
  try {
    const answer = await bridge.config.set(key, value)
    if (!answer.ok && preferences.getState()[key] === value) preferences.setState({ [key]: before })
    return answer
  } catch (error) {
    ignoreFailure(error)
    return asFailure(error)
  }
}

export function switchLanguage(): void {
  void setPreference('language', preferences.getState().language === 'en' ? 'zh-CN' : 'en')
}

export function switchTheme(): void {
  void setPreference('theme', preferences.getState().theme === 'dark' ? 'light' : 'dark')
}

/** Never fails: what the core process does not answer stays as it is. */
export async function loadPreferences(): Promise<void> {
  const { config } = bridge
  const [stored, workspacePath] = await Promise.all([
    config.getAll().catch(ignoreFailure),
    // Asked by itself, the workspace comes with its default filled in.
    config.getWorkspace().catch(ignoreFailure),
  ])
  if (stored) preferences.setState(readPageSettings(stored))
  if (workspacePath) preferences.setState({ workspacePath })
}

/** Takes over what the core process changes by itself. */
export function followPreferences(): () => void {
  return bridge.config.onChanged(({ key }) => {
    if (!key || !isPageSetting(key)) return
    bridge.config
      .get(key)
      .then((stored) => preferences.setState({ [key]: readSetting(key, stored) }), ignoreFailure)
  })
}
