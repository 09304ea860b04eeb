/** The Arduino toolchain plugin comes with the program, so that a sketch compiles at the first start. */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { walkFiles } from '@larkspan/system/lookAround.ts'
import { resourcesFolder } from '../../base/folders.ts'
import { findCLI } from '../arduino/location.ts'
import { pluginManager } from './manager.ts'
import { placePackage } from './placePackage.ts'
import { readManifest } from './readManifest.ts'
import { changeEntry, isRegistryNew, loadRegistry, saveEntry } from './registry.ts'

/**
 * Installs and activates it at the first start, and renews it when the program brings another copy. A user who has
 * uninstalled it, switched it off or installed a copy of their own keeps it so.
 *
 * Only a few small files are copied. Where no CLI is found, the start of the plugin's backend downloads one later.
 */
export async function provideShippedPlugin(
  source = join(resourcesFolder, 'plugins', ARDUINO_PLUGIN_ID),
): Promise<void> {
  const installed = loadRegistry().get(ARDUINO_PLUGIN_ID)
  if (installed ? !installed.shippedDigest : !isRegistryNew()) return

  const shippedDigest = digestOfFolder(source)
  const depsReady = findCLI() !== ''
  if (installed?.shippedDigest === shippedDigest && pluginManager.getPluginDir(ARDUINO_PLUGIN_ID)) {
    if (installed.depsReady !== depsReady) changeEntry(ARDUINO_PLUGIN_ID, { depsReady })
    return
  }
  const manifest = readManifest(source)
  await placePackage(source, manifest)
  const active = installed?.active ?? true
  saveEntry(manifest.id, {
    manifest,
    active,
    installedAt: Date.now(),
    depsReady,
    sessionActivated: false,
    shippedDigest,
  })
}

function digestOfFolder(folder: string): string {
  const hash = createHash('sha256')
  for (const file of [...walkFiles(folder, Infinity, () => true)].sort()) {
    hash.update(`${relative(folder, file)}\0`).update(readFileSync(file))
  }
  return hash.digest('hex')
}
