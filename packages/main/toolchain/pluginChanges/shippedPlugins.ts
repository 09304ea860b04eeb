/**
 * Two plugins come with the program: the Arduino toolchain, on, so that a sketch compiles at the first start, and the
 * agent's tools for writing plugins, off until an author wants them.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { walkFiles } from '@larkspan/system/lookAround.ts'
import { resourcesFolder } from '../../base/folders.ts'
import { findCLI } from '../plugins/arduinoLocation.ts'
import { pluginManager } from '../plugins/manager.ts'
import { placePackage } from '../plugins/placePackage.ts'
import { readManifest } from '../plugins/readManifest.ts'
import { changeEntry, isRegistryNew, loadRegistry, saveEntry } from '../plugins/registry.ts'

const DEV_PLUGIN_ID = 'dev'

/**
 * Installs them at the first start, and renews one when the program brings another copy. A user who has uninstalled
 * one, switched it or installed a copy of their own keeps it so.
 *
 * Only a few small files are copied. Where no CLI is found, the start of the plugin's backend downloads one later.
 */
export async function provideShippedPlugins(folder = join(resourcesFolder, 'plugins')): Promise<void> {
  const isFirstStart = isRegistryNew()
  for (const id of [ARDUINO_PLUGIN_ID, DEV_PLUGIN_ID]) {
    if (isFirstStart || loadRegistry().get(id)?.shippedDigest) await provide(id, join(folder, id))
  }
}

async function provide(id: string, source: string): Promise<void> {
  const installed = loadRegistry().get(id)
  const isToolchain = id === ARDUINO_PLUGIN_ID
  const shippedDigest = digestOfFolder(source)
  const depsReady = !isToolchain || findCLI() !== ''
  if (installed?.shippedDigest === shippedDigest && pluginManager.getPluginDir(id)) {
    if (installed.depsReady !== depsReady) changeEntry(id, { depsReady })
    return
  }
  const manifest = readManifest(source)
  const active = installed?.active ?? isToolchain
  const entry = {
    manifest,
    active,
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
