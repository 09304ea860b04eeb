/** Everything that one plugin offers, in the left column: its tabs, its commands and the state of its toolchain. */
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { type ReactNode, useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { PanelHeader } from '../../base/kit/PanelHeader.tsx'
import { PluginIcon } from '../../base/kit/PluginIcon.tsx'
import { Tabs } from '../../base/kit/Tabs.tsx'
import { useWorkspace } from '../../base/state/useWorkspace.ts'
import { devicePanelStore } from '../device/devicePanelStore.ts'
import { deviceArgs } from '../device/deviceSelectionStore.ts'
import { activeFileOf, editorStore } from '../editor/editorStore.ts'
import { manifestText } from '../plugins/manifestText.ts'
import { activeFileArgs, fileRefusal } from '../plugins/pluginCommands.ts'
import {
  commandsForPlacement,
  type PluginCommandEntry,
  pluginContributionStore,
  usePluginName,
} from '../plugins/pluginContributionStore.ts'
import { choosePluginTab, pluginTabs } from '../plugins/pluginTabs.ts'
import { PluginViewFrame } from '../pluginViews/PluginViewFrame.tsx'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { CommandButton } from './CommandButton.tsx'
import { DevicePanel } from './DevicePanel.tsx'
import { PluginSettingsForm } from './PluginSettingsForm.tsx'
import { ToolchainRow } from './ToolchainRow.tsx'
import './pluginPanel.css'

/**
 * The id is what choosePluginTab is given and what the stored choice is compared with. If 'device'
 * or 'settings' were renamed, a choice stored under the old id would match no tab.
 */
interface PluginTab {
  id: string
  title: string
  icon?: string
  content: ReactNode
}

/** Begins anew for each plugin, and when that plugin is updated or switched: its views must load their new files. */
export function PluginPanel({ pluginId }: { pluginId: string }) {
  const [updates, setUpdates] = useState(0)
  // Before the contributions have loaded, a plugin that is not listed yet does not count as off.
  const isOff = pluginContributionStore(
    ({ loaded, pluginItems }) => loaded && !pluginItems.some((item) => item.pluginId === pluginId),
  )
  useEffect(() => {
    // The download of a program that the plugin needs is "done" too, and leaves the plugin's own files as they are.
    let isReplaced = false
    // The returned function ends the listening when the panel goes away or turns to another
    // plugin.
    return bridge.plugins.onInstallProgress((progress) => {
      if (progress.pluginId !== pluginId) return
      // The order of the phases decides: "download", "done" leaves the count at 0, while
      // "install", "done" raises it to 1.
      if (progress.phase === 'done' && isReplaced) setUpdates((count) => count + 1)
      if (progress.phase === 'install') isReplaced = true
      // Without this, the "done" of a later download would count as another replacement.
      if (progress.phase === 'done') isReplaced = false
    })
  }, [pluginId])
  // A changed key, such as "x:0:false" to "x:1:false", makes React drop the whole content and
  // build it again, so the manifest is fetched anew and every frame loads its page afresh.
  return <PanelContent key={`${pluginId}:${updates}:${isOff}`} pluginId={pluginId} isOff={isOff} />
}

/** Of a plugin that is off it shows only what can be set up ahead. */
function PanelContent({ pluginId, isOff }: { pluginId: string; isOff: boolean }) {
  const t = useText()
  const pluginName = usePluginName(pluginId)
  const manifest = useManifest(pluginId)
  const commands = usePanelCommands(pluginId)
  // The store holds the panel of one plugin at a time. Comparing the owner keeps another plugin's
  // panel out of here until the refresh in useManifest has changed it.
  const hasDevicePanel = devicePanelStore((state) => !!state.panel && state.pluginId === pluginId && !isOff)
  const storedTab = pluginTabs((state) => state.ofPlugin[pluginId])
  const { activitybar = [], sidebar = [] } = pluginContributionStore((state) => state.viewsBySlot)
  // Stands below all hooks, since React needs the same hooks on each render. Only undefined stops
  // here: with null the views and commands are still shown, under the name from usePluginName.
  if (manifest === undefined) return <PanelHeader title={pluginName} />

  // This order is the order of the tabs, so the views of the activity bar come before those of the
  // sidebar.
  const views = [...activitybar, ...sidebar].filter((entry) => entry.pluginId === pluginId)
  const tabs: PluginTab[] = views.map((entry) => ({
    id: entry.view.id,
    title: manifestText(pluginId, entry.view.title ?? entry.view.id),
    icon: entry.view.icon,
    content: <PluginViewFrame key={entry.viewId} entry={entry} />,
  }))
  // Put in front, so it is also the tab that opens when no choice is stored.
  if (hasDevicePanel) {
    tabs.unshift({
      id: 'device',
      title: t('device.title'),
      icon: 'wrench',
      content: <DevicePanel pluginId={pluginId} />,
    })
  }
  // Put last, so without a stored choice the settings open only if the plugin has no other tab.
  if (manifest?.settings?.length) {
    const content = <PluginSettingsForm pluginId={pluginId} groups={manifest.settings} />
    tabs.push({ id: 'settings', title: t('plugin.settings'), icon: 'settings', content })
  }
  // A stored id may belong to a tab that is not there now, as the device tab of a plugin that is
  // off. The first tab stands in and the stored choice is left alone, so it counts again once its
  // tab is back. Without tabs this is undefined.
  const active = tabs.find(({ id }) => id === storedTab) ?? tabs[0]
  // A plugin with an installer and no views gets the row; with a single view it does not. A null
  // manifest gives no row either.
  const hasToolchainRow = !!(manifest?.detection || manifest?.installer) && views.length === 0

  return (
    <>
      <PanelHeader title={manifest?.name ?? pluginName} />
      {active && (
        <Tabs
          className="plugin-panel__tabs"
          items={tabs.map(({ id, title, icon }) => ({
            key: id,
            label: (
              <>
                <PluginIcon icon={icon} size={13} />
                {title}
              </>
            ),
          }))}
          activeKey={active.id}
          onChange={(id) => choosePluginTab(pluginId, id)}
        />
      )}
      {commands.length > 0 && <CommandBar entries={commands} />}
      {hasToolchainRow && <ToolchainRow manifest={manifest} />}
      {active && <div className="plugin-panel__content">{active.content}</div>}
      {!active && commands.length === 0 && !hasToolchainRow && <EmptyPanel desc={t('plugin.nothing')} />}
    </>
  )
}

function CommandBar({ entries }: { entries: PluginCommandEntry[] }) {
  const tab = editorStore(activeFileOf)
  const workspace = useWorkspace()
  // The file arguments are worked out on each render, because the refusal shown on a button
  // depends on them. The device arguments are read only when getArgs is called, and a file
  // argument of the same name replaces them.
  const args = activeFileArgs(tab, workspace)
  return (
    <div className="command-bar plugin-panel__commands">
      {entries.map((entry) => (
        <CommandButton
          key={entry.qualifiedId}
          entry={entry}
          getArgs={() => ({ ...deviceArgs(entry.pluginId), ...args })}
          refusal={fileRefusal(entry.command, args.activeFile)}
        />
      ))}
    </div>
  )
}

/** Also makes the plugin the owner of the device panel. Undefined while it loads, null when it cannot be had. */
function useManifest(pluginId: string): PluginManifest | null | undefined {
  const [manifest, setManifest] = useState<PluginManifest | null>()
  // Both requests start together and neither waits for the other. The manifest is not set back to
  // undefined for another plugin, because the key in PluginPanel already gives each plugin a fresh
  // state.
  useEffect(() => {
    const { refresh, restoreOptions } = devicePanelStore.getState()
    // The options can be restored only after the refresh has made this plugin the owner.
    void refresh(pluginId).then(restoreOptions)
    bridge.plugins.getManifest(pluginId).then(setManifest, () => setManifest(null))
  }, [pluginId])
  return manifest
}

function usePanelCommands(pluginId: string): PluginCommandEntry[] {
  const byPlacement = pluginContributionStore((state) => state.byPlacement)
  const projectType = editorStore((state) => state.project?.projectType)
  const activeToolchain = toolchainStore((state) => state.info?.pluginId)
  // The project type and the active toolchain narrow the commands first. What remains may still
  // belong to several plugins, hence the filter.
  const entries = commandsForPlacement(byPlacement, 'plugin.panel', { projectType, activeToolchain })
  return entries.filter((entry) => entry.pluginId === pluginId)
}
