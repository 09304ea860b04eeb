/** What the active plugins add to the workbench, grouped the way the screens ask for it. */

import { pluginToolName } from '@larkspan/core/agent/safeToolName.ts'
import { devicePanelOf } from '@larkspan/core/plugins/devicePanelOf.ts'
import { errorText } from '@larkspan/core/result.ts'
import type {
  CommandPlacement,
  PluginCommand,
  PluginManifest,
  PluginView,
} from '@larkspan/core/types/plugin.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { manifestText } from './manifestText.ts'
import { evaluateWhenClause, type WhenContext } from './whenClause.ts'

export interface PluginName {
  pluginId: string
  pluginName: string
}

export interface PluginCommandEntry extends PluginName {
  qualifiedId: string
  command: PluginCommand
}

export interface PluginViewEntry extends PluginName {
  viewId: string
  view: PluginView
}

/** A plugin that has a panel in the activity bar. */
export interface PluginItem extends PluginName {
  icon?: string
  hasDevicePanel: boolean
  hasViews: boolean
  hasCommands: boolean
}

type ToolLabel = { pluginId: string; label: string }

interface Contributions {
  byPlacement: Partial<Record<CommandPlacement, PluginCommandEntry[]>>
  viewsBySlot: Partial<Record<PluginView['slot'], PluginViewEntry[]>>
  pluginItems: PluginItem[]
  /** The labels of the plugins' agent tools, by the name that the model sees. */
  toolLabels: Map<string, ToolLabel>
}

interface PluginContributionStore extends Contributions {
  loaded: boolean
  /** Never fails: a plugin whose manifest cannot be had is left out, and without the list everything stays. */
  refresh(): Promise<void>
}

type ActivePlugin = { owner: PluginName; manifest: PluginManifest }

let latestRefresh = 0

export const pluginContributionStore = makeStore<PluginContributionStore>((set) => ({
  ...contributionsOf([]),
  loaded: false,
  async refresh() {
    const mine = ++latestRefresh
    const contributions = await loadActivePlugins().then(contributionsOf).catch(ignoreFailure)
    if (mine === latestRefresh) set({ ...contributions, loaded: true })
  },
}))

export function commandsForPlacement(
  byPlacement: Contributions['byPlacement'],
  placement: CommandPlacement,
  context: WhenContext,
): PluginCommandEntry[] {
  return (byPlacement[placement] ?? []).filter(({ command }) => evaluateWhenClause(command.when, context))
}

export function commandEntry(owner: PluginName, command: PluginCommand): PluginCommandEntry {
  return { ...owner, qualifiedId: `${owner.pluginId}.${command.id}`, command }
}

export function pluginToolLabel(exposedName: string): string | null {
  const tool = pluginContributionStore.getState().toolLabels.get(exposedName)
  return tool ? manifestText(tool.pluginId, tool.label) : null
}

/** For components: the plugin's name, or its id while that is not known. */
export function usePluginName(pluginId: string): string {
  return pluginContributionStore(
    ({ pluginItems }) => pluginItems.find((item) => item.pluginId === pluginId)?.pluginName ?? pluginId,
  )
}

async function loadActivePlugins(): Promise<ActivePlugin[]> {
  const active = (await bridge.plugins.list()).filter((plugin) => plugin.active)
  const loaded = await Promise.all(
    active.map(async ({ id, name }): Promise<ActivePlugin[]> => {
      try {
        const manifest = await bridge.plugins.getManifest(id)
        return manifest
          ? [{ owner: { pluginId: id, pluginName: manifest.name || name || id }, manifest }]
          : []
      } catch (error) {
        console.warn('[CommandStore] 插件 manifest 加载失败（跳过该插件）:', id, errorText(error))
        return []
      }
    }),
  )
  return loaded.flat()
}

function contributionsOf(plugins: ActivePlugin[]): Contributions {
  const commands = plugins.flatMap(({ owner, manifest }) =>
    (manifest.commands ?? []).filter(({ hidden }) => !hidden).map((command) => commandEntry(owner, command)),
  )
  const views = plugins.flatMap(({ owner, manifest }) =>
    (manifest.views ?? []).map((view) => ({ ...owner, viewId: `plugin:${owner.pluginId}:${view.id}`, view })),
  )
  return {
    byPlacement: Object.groupBy(commands, ({ command }) => command.placement),
    viewsBySlot: Object.groupBy(views, ({ view }) => view.slot),
    pluginItems: plugins
      .map(itemOf)
      .filter((item) => item.hasDevicePanel || item.hasViews || item.hasCommands),
    toolLabels: new Map(plugins.flatMap(toolLabelsOf)),
  }
}

function itemOf({ owner, manifest }: ActivePlugin): PluginItem {
  return {
    ...owner,
    icon: manifest.icon,
    hasDevicePanel: !!devicePanelOf(manifest),
    hasViews: !!manifest.views?.length,
    hasCommands: !!manifest.commands?.length,
  }
}

function toolLabelsOf({ owner, manifest }: ActivePlugin): [exposedName: string, label: ToolLabel][] {
  return (manifest.tools ?? []).map(({ name, description = '' }) => [
    pluginToolName(owner.pluginId, name),
    { pluginId: owner.pluginId, label: description.split(/[\r\n]/)[0]!.trim() || name },
  ])
}
