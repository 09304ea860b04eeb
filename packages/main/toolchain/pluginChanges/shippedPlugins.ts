/**
 * Two plugins come with the program: the Arduino toolchain, on, so that a sketch compiles at the first start, and the
 * agent's tools for writing plugins, off until an author wants them.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { ARDUINO_PLUGIN_ID, SHIPPED_PLUGIN_IDS } from '@larkspan/core/types/plugin.ts'
import type { MarketPluginEntry, PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { walkFiles } from '@larkspan/system/lookAround.ts'
import { sendToPage } from '../../base/events.ts'
import { resourcesFolder } from '../../base/folders.ts'
import { findCLI } from '../plugins/arduinoLocation.ts'
import { pluginManager, toListItem } from '../plugins/manager.ts'
import { placePackage } from '../plugins/placePackage.ts'
import { readManifest } from '../plugins/readManifest.ts'
import { changeEntry, isRegistryNew, loadRegistry, saveEntry } from '../plugins/registry.ts'

const shippedFolder = join(resourcesFolder, 'plugins')

/**
 * Installs them at the first start, and renews one when the program brings another copy. A user who has uninstalled
 * one, switched it or installed a copy of their own keeps it so.
 *
 * Only a few small files are copied. Where no CLI is found, the start of the plugin's backend downloads one later.
 */
export async function provideShippedPlugins(folder = shippedFolder): Promise<void> {
  const isFirstStart = isRegistryNew()
  for (const id of SHIPPED_PLUGIN_IDS) {
    if (isFirstStart || loadRegistry().get(id)?.shippedDigest)
      await provide(id, join(folder, id), id === ARDUINO_PLUGIN_ID)
  }
}

/** Those that the user has uninstalled: the market offers them, and needs no network for them. */
export function listAbsentShippedPlugins(): MarketPluginEntry[] {
  return SHIPPED_PLUGIN_IDS.filter((id) => !pluginManager.getManifest(id)).map((id) => {
    const { name, version, description = '', icon = '' } = readManifest(join(shippedFolder, id))
    const entry = { id, name, version, description, icon }
    return { ...entry, downloadUrl: '', sha256: '', developing: false, builtin: false }
  })
}

/** Brings one of these back, off like every plugin that a user installs. */
export async function reinstallShippedPlugin(id: string): Promise<PluginListItem> {
  await provide(id, join(shippedFolder, id), false)
  sendToPage('plugins:changed')
  return toListItem(loadRegistry().get(id)!)
}

async function provide(id: string, source: string, isOnAtFirst: boolean): Promise<void> {
  const installed = loadRegistry().get(id)
  const shippedDigest = digestOfFolder(source)
  const depsReady = id !== ARDUINO_PLUGIN_ID || findCLI() !== ''
  if (installed?.shippedDigest === shippedDigest && pluginManager.getPluginDir(id)) {
    if (installed.depsReady !== depsReady) changeEntry(id, { depsReady })
    return
  }
  const manifest = readManifest(source)
  const entry = {
    ...installed,
    manifest,
    active: installed?.active ?? isOnAtFirst,
    installedAt: Date.now(),
    depsReady,
    sessionActivated: false,
    shippedDigest,
  }
  await placePackage(source, manifest, () => saveEntry(manifest.id, entry))
}

function digestOfFolder(folder: string): string {
  const hash = createHash('sha256')
  for (const file of [...walkFiles(folder, Infinity, () => true)].sort()) {
    hash.update(`${relative(folder, file)}\0`).update(readFileSync(file))
  }
  return hash.digest('hex')
}
