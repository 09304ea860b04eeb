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
  /** Just after its installation: the plugin of the program itself whose place it has taken. */
  replaces?: string
  /** Just after its installation from a folder: what its author can mend, as one text. */
  mistakes?: string
}

export interface Market {
  plugins: MarketPluginEntry[]
  /** Why only those that came with the program are listed. */
  error?: string
}

/** A plugin as the market lists it. A text that the market leaves out is empty. */
export interface MarketPluginEntry
  extends Pick<PluginListItem, 'id' | 'name' | 'version' | 'description' | 'icon'> {
  downloadUrl: string
  sha256: string
  /** Listed, but not to be had yet. */
  developing: boolean
  /** Part of the program. */
  builtin: boolean
}

export interface InstallProgress {
  pluginId: string
  phase: 'download-plugin' | 'install' | 'dependency' | 'error' | 'done'
  /** The dependency's name in the phases "dependency" and "error", else the plugin's. */
  name: string
  /** Absent while the size of a download is not known. */
  percent?: number
  error?: string
}

export interface RetryDepsResult {
  ok: boolean
  depsReady: boolean
  error?: string
}

export type PluginSettings = Record<string, unknown>

export type SettingsWriteResult =
  | {
      ok: true
      settings: PluginSettings
      /** A password is among them, and no key store could keep it for the next start. */
      losesPasswords?: boolean
    }
  | { ok: false; error: string; settings?: PluginSettings }

/** An installation of a plugin's toolchain that was found on this machine. */
export interface ToolchainCandidate {
  path: string
  toolsPath?: string
  pythonEnvPath?: string
  pythonExe?: string
  version?: string
  source: 'manual' | 'env' | 'installer' | 'common-path'
  /** Only on the active one: its tools' folders, in the form of a search path. */
  exportPath?: string
}

export interface ToolchainStatus {
  detected: boolean
  active: ToolchainCandidate | null
  /** In the order of discovery, the active one first. */
  available: ToolchainCandidate[]
  /** Only in a status that was stored. */
  detectedAt?: number
  error?: string
}

export interface ToolchainInstallProgress {
  pluginId: string
  phase: string
  /** In bytes, during the download. */
  received?: number
  total?: number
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
  inactiveMatches?: { pluginId: string; name: string; isDeclined?: boolean }[]
  needsToolchain?: boolean
}
