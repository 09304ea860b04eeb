/** Which plugins are installed and on, and what they declare. To switch one with all its effects, see `activation.ts`. */
import { existsSync } from 'node:fs'
import { mergeCapabilities } from '@larkspan/core/plugins/capabilities.ts'
import { isPluginId } from '@larkspan/core/plugins/validateManifest.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { sendToPage } from '../../base/events.ts'
import { mcpChoicesOf, registerCapabilities, unregisterCapabilities } from './contributions.ts'
import { pluginFolder } from './folders.ts'
import { changeEntry, loadRegistry, type RegistryEntry } from './registry.ts'

export interface ActivationOptions {
  /** On for this run only: the next start switches the plugin off again. */
  session?: boolean
}

export const pluginManager = {
  list: (): PluginListItem[] => entries().map(toListItem),
  listManifests: (): PluginManifest[] => entries().map(({ manifest }) => manifest),
  listActiveManifests: (): PluginManifest[] =>
    entries().flatMap(({ manifest, active }) => (active ? manifest : [])),
  getManifest: (id: string): PluginManifest | null => loadRegistry().get(id)?.manifest ?? null,
  getActiveManifest: (id: string): PluginManifest | null =>
    pluginManager.isActive(id) ? pluginManager.getManifest(id) : null,
  isActive: (id: string): boolean => loadRegistry().get(id)?.active === true,
  getPluginDir: (id: string): string | null =>
    isPluginId(id) && existsSync(pluginFolder(id)) ? pluginFolder(id) : null,

  /** For a plugin that is on already, only changes whether it stays on after this run. */
  activate(id: string, { session = false }: ActivationOptions = {}): void {
    const entry = loadRegistry().get(id)
    if (!entry || (entry.active && Boolean(entry.sessionActivated) === session)) return
    changeEntry(id, { active: true, sessionActivated: session, refusal: undefined })
    if (entry.active) return
    registerCapabilities(entry.manifest)
    sendToPage('plugins:changed')
  },

  deactivate(id: string): void {
    if (!pluginManager.isActive(id)) return
    changeEntry(id, { active: false, sessionActivated: false, mcpChoices: mcpChoicesOf(id) })
    unregisterCapabilities(id)
    sendToPage('plugins:changed')
  },

  /** Switches off what was on for the last run only. */
  resetSessionActivated(): void {
    const ids = entries().flatMap((entry) =>
      entry.active && entry.sessionActivated ? entry.manifest.id : [],
    )
    for (const id of ids) pluginManager.deactivate(id)
    if (ids.length > 0) console.log(`[Plugins] 启动重置会话级激活插件: ${ids.join(', ')}`)
  },
}

export function toListItem({ manifest, active, installedAt, depsReady }: RegistryEntry): PluginListItem {
  const { id, name, version, description = '', developer = '', icon = '' } = manifest
  const capabilities = mergeCapabilities(manifest)
  return {
    id,
    name,
    version,
    description,
    developer,
    icon,
    active,
    installedAt,
    depsReady,
    capabilities,
    builtin: false,
  }
}

function entries(): RegistryEntry[] {
  return [...loadRegistry().values()]
}
