/** Installing, updating and uninstalling plugins. Failures are thrown as messages for the user. */

import { existsSync } from 'node:fs'
import { programsOf } from '@larkspan/core/plugins/programsOf.ts'
import { errorText } from '@larkspan/core/result.ts'
import { type PluginManifest, SHIPPED_PLUGIN_IDS } from '@larkspan/core/types/plugin.ts'
import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { uniqueSubdir } from '@larkspan/system/lookAround.ts'
import { makeTempFolder } from '@larkspan/system/tempFolders.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { ensureBackend } from '../backends/backendManager.ts'
import { logFilesOf } from '../plugins/appendLog.ts'
import { registerCapabilities, unregisterCapabilities } from '../plugins/contributions.ts'
import {
  cancelRetries,
  installDependencies,
  missingDependencies,
  updateDependencies,
} from '../plugins/dependencies.ts'
import { removeDependencies } from '../plugins/dependencyPlaces.ts'
import { extractArchive } from '../plugins/extractArchive.ts'
import { pluginFolder } from '../plugins/folders.ts'
import { pluginManager, toListItem } from '../plugins/manager.ts'
import { placePackage } from '../plugins/placePackage.ts'
import { findManifestFile, readManifest } from '../plugins/readManifest.ts'
import { changeEntry, loadRegistry, type RegistryEntry, saveEntry } from '../plugins/registry.ts'
import { discard, removePath } from '../plugins/replaceWhole.ts'
import { removePluginSecrets } from '../plugins/settings.ts'
import { syncArduinoEnvAfterPluginChange } from './activation.ts'
import { endPluginPrograms, syncPluginConnections } from './pluginPrograms.ts'

/** Until the user has said yes, no project switches it on; one that it fits may offer it. */
const UNANSWERED = 'switchedOff'

interface InstallOptions {
  /** From the market, which may renew what came with the program. */
  isFromMarket?: boolean
}

/**
 * A new plugin is off, also in place of one that came with the program; an updated one stays as it was, and its backends
 * run the new version. One that brings further programs is off as well, until the user has allowed those. A version that works is not given up for one whose dependencies cannot be had. Otherwise a
 * dependency that fails does not fail the installation: `depsReady` is false then.
 */
export async function installFromDir(
  source: string,
  { isFromMarket = false }: InstallOptions = {},
): Promise<PluginListItem> {
  const manifest = readManifest(source)
  const { id, name } = manifest
  const previous = pluginManager.getManifest(id)
  const replaces = !isFromMarket && loadRegistry().get(id)?.shippedDigest ? previous?.name : undefined
  const isOurs = isFromMarket && SHIPPED_PLUGIN_IDS.some((shipped) => shipped === id)
  const startsMore = previous !== null && !isOurs && hasNewPrograms(previous, manifest)
  const swap = () => swapPackage(source, manifest, replaces !== undefined || startsMore)
  sendToPage('plugins:installProgress', { pluginId: id, phase: 'install', name, percent: 0 })
  try {
    const isWorking = previous && loadRegistry().get(id)?.depsReady
    if (isWorking) await updateDependencies(previous, manifest, source, swap)
    else await swap()
    const needed = isWorking ? missingDependencies(manifest) : (manifest.dependencies ?? [])
    const entry = register(manifest, await installDependencies(id, needed))
    // A request may have started a backend from the old manifest while the dependencies were on their way.
    await endPluginPrograms(id)
    syncArduinoEnvAfterPluginChange(...(entry.active ? [previous ?? manifest, manifest] : []))
    sendToPage('plugins:installProgress', { pluginId: id, phase: 'done', name, percent: 100 })
    return { ...toListItem(entry), replaces }
  } catch (error) {
    sendToPage('plugins:installProgress', { pluginId: id, phase: 'error', name, error: errorText(error) })
    throw error
  } finally {
    syncPluginConnections()
    if (pluginManager.isActive(id)) await ensureBackend(id)
  }
}

/** The package may lie at the top of the archive, or in its one top folder. */
export async function installFromZip(zip: string, options?: InstallOptions): Promise<PluginListItem> {
  if (!existsSync(zip)) throw new Error(say('plugins.archive.notFound', { path: zip }))
  const folder = await makeTempFolder('plugin-extract')
  try {
    await extractArchive(zip, folder)
    return await installFromDir(findManifestFile(folder) ? folder : (uniqueSubdir(folder) ?? folder), options)
  } finally {
    await discard(folder)
  }
}

/** Its passwords and its log, which may hold some, go too: the next plugin with this id must not inherit them. */
export async function uninstallPlugin(id: string): Promise<void> {
  if (!id) throw new Error(say('plugins.uninstall.emptyId'))
  const manifest = pluginManager.getManifest(id)
  if (!manifest) throw new Error(say('plugins.uninstall.notInstalled', { id }))
  // Off first, so that nothing starts its backends again while its files go.
  pluginManager.deactivate(id)
  unregisterCapabilities(id)
  await endPluginPrograms(id)
  syncPluginConnections()
  await cancelRetries([id])
  await removePath(pluginFolder(id))
  await removeDependencies(manifest)
  await Promise.all(logFilesOf(id).map(discard))
  removePluginSecrets(id)
  saveEntry(id, undefined)
  sendToPage('plugins:changed')
  syncArduinoEnvAfterPluginChange(manifest)
}

function hasNewPrograms(previous: PluginManifest, manifest: PluginManifest): boolean {
  const known = new Set(programsOf(previous).map(({ id }) => id))
  return programsOf(manifest).some(({ id }) => !known.has(id))
}

function swapPackage(source: string, manifest: PluginManifest, arrivesOff: boolean): Promise<void> {
  const { id } = manifest
  const register = () => {
    changeEntry(id, { manifest, depsReady: false, shippedDigest: undefined })
    if (!arrivesOff) return
    pluginManager.deactivate(id)
    changeEntry(id, { refusal: loadRegistry().get(id)?.refusal ?? UNANSWERED })
  }
  return placePackage(source, manifest, register, () => endPluginPrograms(id))
}

function register(manifest: PluginManifest, depsReady: boolean): RegistryEntry {
  const entry: RegistryEntry = {
    ...(loadRegistry().get(manifest.id) ?? { active: false, sessionActivated: false, refusal: UNANSWERED }),
    manifest,
    installedAt: Date.now(),
    depsReady,
  }
  saveEntry(manifest.id, entry)
  if (entry.active) registerCapabilities(manifest)
  sendToPage('plugins:changed')
  return entry
}
