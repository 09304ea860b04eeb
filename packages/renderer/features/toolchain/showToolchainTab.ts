import { uiStore } from '../../base/state/uiStore.ts'
import { toolchainStore } from './toolchainStore.ts'

/** Shows a tab of the panel of the project's toolchain, if it has one. */
export function showToolchainTab(tab: 'device' | 'libraries'): void {
  const pluginId = toolchainStore.getState().info?.pluginId
  if (!pluginId) return
  const { setLeftPanelTab, setPluginTab } = uiStore.getState()
  setLeftPanelTab(`plugin:${pluginId}`)
  setPluginTab(pluginId, tab)
}
