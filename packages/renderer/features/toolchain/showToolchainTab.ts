import { showPluginPanel } from '../plugins/pluginTabs.ts'
import { toolchainStore } from './toolchainStore.ts'

/** Shows a tab of the panel of the project's toolchain, if it has one. */
export function showToolchainTab(tab: 'device' | 'libraries'): void {
  const pluginId = toolchainStore.getState().info?.pluginId
  if (pluginId) showPluginPanel(pluginId, tab)
}
