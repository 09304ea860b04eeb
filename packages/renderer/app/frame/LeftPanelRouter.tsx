import { lazyView } from '../../base/kit/lazyView.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { FilesPanel } from '../../features/explorer/FilesPanel.tsx'
import { PluginPanel } from '../../features/pluginPanel/PluginPanel.tsx'

const AgentsPanel = lazyView(() => import('../../features/agents/AgentsPanel.tsx'), 'AgentsPanel')
const ProductFactoryNav = lazyView(
  () => import('../../features/product/ProductFactoryNav.tsx'),
  'ProductFactoryNav',
)
const GitPanel = lazyView(() => import('../../features/git/GitPanel.tsx'), 'GitPanel')
const PluginManagerPanel = lazyView(
  () => import('../../features/pluginManager/PluginManagerView.tsx'),
  'PluginManagerPanel',
)

/** The panel of the activity bar's chosen tab. */
export function LeftPanelRouter() {
  const tab = uiStore((state) => state.leftPanelTab)
  if (tab === 'files') return <FilesPanel />
  if (tab === 'agents') return <AgentsPanel />
  if (tab === 'product') return <ProductFactoryNav />
  if (tab === 'git') return <GitPanel />
  if (tab === 'plugins') return <PluginManagerPanel />
  return <PluginPanel pluginId={pluginIdOf(tab)} />
}

/** A tab that the router has forgotten does not compile here. */
const pluginIdOf = (tab: `plugin:${string}`) => tab.slice('plugin:'.length)
