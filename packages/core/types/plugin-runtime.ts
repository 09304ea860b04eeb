/** States of plugins, their backends and their toolchains, as the page sees them. */

export type BackendState =
  'idle' | 'resolving' | 'downloading' | 'starting' | 'ready' | 'failed' | 'crashed' | 'stopping' | 'stopped'

export interface BackendStatus {
  pluginId: string
  backendId: string
  state: BackendState
  error?: string
  pid?: number
  port?: number
  owned?: boolean
  startedAt?: number
  logs?: string[]
}

export interface StartupReport {
  ready: BackendStatus[]
  failed: BackendStatus[]
  pending: BackendStatus[]
}

export interface PluginListItem {
  id: string
  name: string
  version: string
  description: string
  developer: string
  icon: string
  active: boolean
  installedAt: number | string
  capabilities: string[]
  depsReady: boolean
  builtin: boolean
}

export interface ToolchainInfo {
  toolchain: {
    pluginId: string
    name: string
    capabilities: string[]
    compileOutput?: string
    needsBoard: boolean
    needsPort: boolean
    source: 'default' | 'inferred' | 'descriptor'
  } | null
  noDescriptor?: boolean
  inactiveMatches?: { pluginId: string; name: string }[]
  needsToolchain?: boolean
}
