/** Which tab is chosen in the panel of each plugin, and among the plugins themselves. */
import { makeStore } from '../../base/kit/makeStore.ts'
import { uiStore } from '../../base/state/uiStore.ts'

interface PluginTabs {
  manager: 'market' | 'installed'
  ofPlugin: Record<string, string>
}

export const pluginTabs = makeStore<PluginTabs>(() => ({ manager: 'market', ofPlugin: {} }))

export const choosePluginTab = (pluginId: string, tab: string): void =>
  pluginTabs.setState(({ ofPlugin }) => ({ ofPlugin: { ...ofPlugin, [pluginId]: tab } }))

export function showPluginPanel(pluginId: string, tab: string): void {
  choosePluginTab(pluginId, tab)
  uiStore.getState().setLeftPanelTab(`plugin:${pluginId}`)
}
