/** Starts the page's stores from the user's settings. */
import { bridge } from '../base/bridge.ts'
import { t } from '../base/i18n/text.ts'
import { ignoreFailure } from '../base/kit/ignoreFailure.ts'
import { showToast } from '../base/kit/showToast.ts'
import { loadPreferences, preferences, setPreference } from '../base/state/preferences.ts'
import { uiStore } from '../base/state/uiStore.ts'
import { accessStore } from '../features/modelAccess/accessStore.ts'
import { migrateThinkingLevels } from './migrateThinkingLevels.ts'

/** Never fails: what the core process does not answer stays as it is. */
export async function loadSettings(): Promise<void> {
  const [currentWorkspace, areSettingsLocked = false] = await Promise.all([
    bridge.workspace.getCurrent().catch(ignoreFailure),
    bridge.config.areLocked().catch(ignoreFailure),
    loadPreferences(),
  ])
  if (currentWorkspace) uiStore.setState({ currentWorkspace })
  accessStore.setState({ areSettingsLocked })

  const { thinkingLevels, customModels } = preferences.getState()
  const migrated = migrateThinkingLevels(thinkingLevels, customModels)
  if (migrated) void setPreference('thinkingLevels', migrated)
}

export function reportSettingsFailures(): () => void {
  return bridge.config.onPersistFailed(({ message }) =>
    showToast(t('config.persistFailed', { msg: message })),
  )
}
