import { isWritingIn } from '../../base/kit/typingPause.ts'
import { showPluginPanel } from '../plugins/pluginTabs.ts'
import { toolchainStore } from './toolchainStore.ts'

/** For the choice that something begun a while ago turns out to need. Its message tells so, too. */
export function offerDevices(): void {
  if (!isWritingIn('#left-panel')) showToolchainTab('device')
}

/** Shows a tab of the panel of the project's toolchain, if it has one. */
export function showToolchainTab(tab: 'device' | 'libraries'): void {
  const pluginId = toolchainStore.getState().info?.pluginId
  if (pluginId) showPluginPanel(pluginId, tab)
}
