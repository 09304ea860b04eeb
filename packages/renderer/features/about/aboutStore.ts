/*
 * Holds the about dialog's state and the actions that open it or the website, both of which ask
 * the core process through the bridge.
 */
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'

export const aboutStore = makeStore(() => ({ isOpen: false, version: '' }))

export async function openAbout(): Promise<void> {
  const version = await bridge.app.getVersion().catch(ignoreFailure)
  // Opens even if the version request failed, then with the version from last time, or an empty
  // one.
  aboutStore.setState((state) => ({ isOpen: true, version: version ?? state.version }))
}

export async function openWebsite(): Promise<void> {
  const { websiteUrl } = preferences.getState()
  if (!websiteUrl) return showToast(t('about.noWebsite'))
  // An `error` in the answer becomes a toast.
  const { error } = await bridge.app.openExternal(websiteUrl)
  if (error) showToast(error)
}
