/** The entries that an active plugin has in the user's settings. Their ids begin with `plugin_<id>_`. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import { declaredSettings } from '@larkspan/core/plugins/declaredSettings.ts'
import { normalizeServerEnv } from '@larkspan/core/plugins/normalizeMCPServerConfig.ts'
import type { MCPServerConfig } from '@larkspan/core/types/mcp.ts'
import type { PluginManifest, PluginMCPServer } from '@larkspan/core/types/plugin.ts'
import { sendToPage } from '../../base/events.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import { resolveMcpPlaceholders } from './placeholders.ts'
import { loadRegistry, type RegistryEntry } from './registry.ts'

type ListSetting = 'mcpServers' | 'skills'

/** Replaces the plugin's MCP servers in the settings by those that this manifest declares. */
export function registerCapabilities(manifest: PluginManifest): void {
  const servers = (manifest.mcpServers ?? []).map((server) => toServerConfig(manifest, server))
  removeEntries('mcpServers', capPrefix(manifest.id))
  if (servers.length > 0) store('mcpServers', [...getExtra('mcpServers'), ...servers])
}

export function unregisterCapabilities(pluginId: string): void {
  removeEntries('skills', capPrefix(pluginId))
  removeEntries('mcpServers', capPrefix(pluginId))
}

/** What the user has set for each of the plugin's MCP servers, by the server's id. */
export function mcpChoicesOf(pluginId: string): RegistryEntry['mcpChoices'] {
  const own = getExtra('mcpServers')
    .map(fieldsOf)
    .filter(({ id }) => String(id).startsWith(capPrefix(pluginId)))
  return Object.fromEntries(own.map(({ id, enabled, toolRules }) => [id, { enabled, toolRules }]))
}

export function mcpServerId(pluginId: string, serverName: string): string {
  return capPrefix(pluginId) + serverName
}

export function mcpServerName(plugin: PluginManifest, serverName: string): string {
  return `${plugin.name} · ${serverName}`
}

/**
 * For starting a server: its entry with the plugin's passwords, which the settings hold only as placeholders. The page
 * and the agent show an entry's command line.
 */
export function withPasswords(config: MCPServerConfig): MCPServerConfig {
  const owner = loadRegistry()
    .values()
    .find(({ manifest }) => config.id.startsWith(capPrefix(manifest.id)))?.manifest
  if (!owner) return config
  const fill = (text: string) => fillIn(text, owner, 'passwords')
  return { ...config, command: config.command && fill(config.command), args: config.args.map(fill) }
}

/** Drops the entries whose id begins so; a list without any is not written. */
export function removeEntries(setting: ListSetting, idPrefix: string): void {
  const all = getExtra(setting)
  const kept = all.filter((entry) => !(isRecord(entry) && String(entry.id).startsWith(idPrefix)))
  if (kept.length < all.length) store(setting, kept)
}

/** The page stores the whole list at its next change, so its copy must not be an old one. */
function store(setting: ListSetting, entries: unknown[]): void {
  setExtra(setting, entries)
  sendToPage('config:changed', { key: setting })
}

function toServerConfig(plugin: PluginManifest, server: PluginMCPServer): Omit<MCPServerConfig, 'type'> {
  const expand = (text: unknown) => fillIn(String(text), plugin, 'others')
  const id = mcpServerId(plugin.id, server.name)
  const { enabled, toolRules } = fieldsOf(
    mcpChoicesOf(plugin.id)?.[id] ?? loadRegistry().get(plugin.id)?.mcpChoices?.[id],
  )
  return {
    id,
    name: mcpServerName(plugin, server.name),
    command: expand(server.command ?? ''),
    args: (server.args ?? []).map(expand),
    // The user may have switched off just this one.
    enabled: enabled !== false,
    autoApprove: server.autoApprove === true,
    env: normalizeServerEnv(server.env),
    // The user's own. Whoever connects the server checks them.
    toolRules: toolRules as MCPServerConfig['toolRules'],
  }
}

function fillIn(text: string, plugin: PluginManifest, which: 'passwords' | 'others'): string {
  const passwords = declaredSettings(plugin)
    .filter(({ type }) => type === 'password')
    .map(({ key }) => `{settings.${key}}`)
  return text.replace(/\{[^{}]+\}/g, (placeholder) =>
    passwords.includes(placeholder) === (which === 'passwords')
      ? resolveMcpPlaceholders(plugin.id, placeholder)
      : placeholder,
  )
}

function capPrefix(pluginId: string): string {
  return `plugin_${pluginId}_`
}
