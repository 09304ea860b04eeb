/**
 * Whether the toolchain that a plugin drives is on this machine. The outcome is kept in the plugin's settings under
 * `toolchain`, where its command lines read it as `{settings.toolchain.active.path}`.
 */
import { existsSync } from 'node:fs'
import type { ToolchainStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { say } from '../../base/say.ts'
import { pluginManager } from '../plugins/manager.ts'
import { dotGetAny, dotGetSettings, getPluginSettings, replacePluginSettings } from '../plugins/settings.ts'
import { deriveExportPath } from './deriveExportPath.ts'
import { findInstallations, isInstallation } from './findInstallations.ts'

/** Looks afresh and stores what it finds; the first installation becomes the active one. */
export function detectToolchain(pluginId: string): ToolchainStatus {
  const detection = pluginManager.getManifest(pluginId)?.detection
  if (!detection) return { detected: false, active: null, available: [], error: say('toolchain.noDetection') }
  const available = findInstallations(detection, dotGetSettings(pluginId, 'manualPath'), pluginId)
  const [active = null] = available
  if (active) active.exportPath = deriveExportPath(active, detection)
  const status = { detected: active !== null, active, available }
  store(pluginId, { toolchain: { ...status, detectedAt: Date.now() } })
  return status
}

/** The stored outcome while its installation still exists, else a fresh one. */
export function getToolchainStatus(pluginId: string): ToolchainStatus {
  const stored = dotGetAny(pluginId, 'toolchain') as ToolchainStatus | undefined
  const active = stored?.active
  if (!active || !existsSync(active.pythonExe || active.pythonEnvPath || active.path))
    return detectToolchain(pluginId)
  // The tools may have been installed after the toolchain itself was found.
  const exportPath =
    active.exportPath || deriveExportPath(active, pluginManager.getManifest(pluginId)?.detection ?? {})
  const status = { ...stored, detected: true, active: { ...active, exportPath } }
  if (exportPath !== active.exportPath) store(pluginId, { toolchain: status })
  return status
}

/** Makes a folder the first choice. One that is no installation clears the earlier choice. */
export function setToolchainPath(pluginId: string, dir: string): ToolchainStatus {
  const detection = pluginManager.getManifest(pluginId)?.detection
  if (!detection?.validateFile) return getToolchainStatus(pluginId)
  const folder = dir.trim()
  store(pluginId, { manualPath: isInstallation(folder, detection) ? folder : '' })
  return detectToolchain(pluginId)
}

export function detectActiveToolchains(): void {
  for (const { id, detection } of pluginManager.listActiveManifests()) if (detection) detectToolchain(id)
}

/** Replaces whole keys: a merge would keep fields of the installation that was active before. */
function store(pluginId: string, keys: { toolchain: ToolchainStatus } | { manualPath: string }): void {
  replacePluginSettings(pluginId, { ...getPluginSettings(pluginId), ...keys })
}
