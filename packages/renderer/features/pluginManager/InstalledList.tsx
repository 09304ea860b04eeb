/*
 * Lists the installed plugins from pluginManagerStore, one row each, under two buttons that
 * install from a folder or a zip. Lists and rows keep no state of their own: a click calls a store
 * action, and the change shows once the store's list is replaced. A row's update mark comes from
 * comparing its version with the market entry of the same id, its running mark from the backend
 * status store. What an install resolves to goes up through onInstalled, so that the parent can
 * react to it.
 */
import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { Blocks, FolderOpen, Package, RefreshCw, Settings, Trash2 } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { backendStatusStore } from '../plugins/backendStatusStore.ts'
import { showPluginPanel } from '../plugins/pluginTabs.ts'
import { compareVersions } from './compareVersions.ts'
import { PluginRow } from './PluginRow.tsx'
import {
  installFromDisk,
  LOCAL_INSTALL,
  pluginManagerStore,
  retryDependencies,
  switchPlugin,
  uninstallPlugin,
} from './pluginManagerStore.ts'

interface Props {
  /**
   * The argument is undefined after a cancelled or failed install, because the callback gets
   * whatever installFromDisk resolved to.
   */
  onInstalled(plugin?: PluginListItem): void
  onOpen(pluginId: string): void
}

export function InstalledList({ onInstalled, onOpen }: Props) {
  const t = useText()
  // Undefined until the first load is done. Neither rows nor the empty panel show until then; the
  // panel needs a loaded list of length 0.
  const installed = pluginManagerStore((state) => state.installed)
  const busy = pluginManagerStore((state) => state.busy)
  // Both buttons spread this. One entry in busy, of whatever plugin, disables them, so no install
  // from disk starts while another install, repair or removal is under way.
  const installer = (kind: 'folder' | 'zip') => ({
    disabled: busy.length > 0,
    onClick: () => installFromDisk(kind).then(onInstalled),
  })
  return (
    <>
      <div className="ui-actions plugin-manager__install">
        <Button size="sm" icon={<FolderOpen />} {...installer('folder')}>
          {t('pluginManager.fromFolder')}
        </Button>
        <Button
          size="sm"
          variant="primary"
          icon={<Package />}
          loading={busy.includes(LOCAL_INSTALL)}
          {...installer('zip')}
        >
          {t('pluginManager.fromZip')}
        </Button>
      </div>
      {installed?.length === 0 && (
        <EmptyPanel
          icon={<Blocks />}
          title={t('pluginManager.noneInstalled')}
          desc={t('pluginManager.noneInstalledHint')}
        />
      )}
      <ul className="plugin-list">
        {installed?.map((plugin) => (
          <InstalledRow
            key={plugin.id}
            plugin={plugin}
            isBusy={busy.includes(plugin.id)}
            onOpen={() => onOpen(plugin.id)}
          />
        ))}
      </ul>
    </>
  )
}

function InstalledRow({
  plugin,
  isBusy,
  onOpen,
}: {
  plugin: PluginListItem
  /**
   * True while this plugin is being installed, repaired or removed. Switching it on or off does
   * not set it.
   */
  isBusy: boolean
  onOpen(): void
}) {
  const t = useText()
  const { id, active, depsReady } = plugin
  // One ready backend is enough; the plugin's other backends may be in another state.
  const isRunning = backendStatusStore(({ statuses }) =>
    statuses.some(({ pluginId, state }) => pluginId === id && state === 'ready'),
  )
  // Empty while the market is not loaded, is null or does not list this plugin. An empty version
  // parses to 0, so '1.2' against '' compares as 1 and no update mark appears, whereas '1.2'
  // against '1.10' gives -1 and shows it.
  const version = pluginManagerStore(
    ({ market }) => market?.plugins.find((entry) => entry.id === id)?.version ?? '',
  )
  const marks = (
    <>
      {compareVersions(plugin.version, version) < 0 && (
        <Mark className="ui-dot--hollow ui-tone--warning" label={t('pluginManager.canUpdate', { version })} />
      )}
      {!depsReady && <Mark className="ui-tone--error" label={t('pluginManager.depsMissing')} />}
    </>
  )
  return (
    <PluginRow
      plugin={plugin}
      isDimmed={!active}
      iconMark={isRunning && <Mark className="ui-tone--success" label={t('pluginManager.running')} />}
      marks={marks}
      onOpen={onOpen}
    >
      <div className="plugin-row__buttons">
        <IconButton
          size="sm"
          label={t('pluginManager.openSettings')}
          icon={<Settings />}
          onClick={() => openPluginSettings(id)}
        />
        {!depsReady && (
          <IconButton
            size="sm"
            label={t('pluginManager.retryDeps')}
            icon={<RefreshCw />}
            loading={isBusy}
            onClick={() => retryDependencies(id)}
          />
        )}
        <Toggle
          checked={active}
          ariaLabel={t(active ? 'pluginManager.switchOff' : 'pluginManager.switchOn')}
          onChange={(isOn) => switchPlugin(id, isOn)}
        />
        {!plugin.builtin && (
          <IconButton
            size="sm"
            label={t('pluginManager.uninstall')}
            icon={<Trash2 />}
            onClick={() => uninstallPlugin(id)}
          />
        )}
      </div>
    </PluginRow>
  )
}

/**
 * The dot has no text, so the label serves both as its tooltip and as its accessible name.
 */
function Mark({ className, label }: { className: string; label: string }) {
  return <span className={`ui-dot ${className}`} role="img" title={label} aria-label={label} />
}

function openPluginSettings(id: string): void {
  uiStore.getState().setSettingsOpen(false)
  showPluginPanel(id, 'settings')
}
