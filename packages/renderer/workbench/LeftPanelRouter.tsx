import { FilesPanel } from '../explorer/FilesPanel.tsx'
import { PluginPanel } from '../plugins/PluginPanel.tsx'
import { uiStore } from './uiStore.ts'

/** The panel of the activity bar's chosen tab. */
export function LeftPanelRouter() {
  const tab = uiStore((state) => state.leftPanelTab)
  if (tab === 'files') return <FilesPanel />
  const [kind, pluginId] = tab.split(':')
  if (kind === 'plugin' && pluginId) return <PluginPanel key={pluginId} pluginId={pluginId} />
  return null
}
