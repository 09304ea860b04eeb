/** For tests: a user who has no plugins and no settings, and plugins to give them. */

import { join } from 'node:path'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { Shell } from '@larkspan/shell/types.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { onTestFinished, vi } from 'vitest'
import { setDesktop } from '../../../base/desktop.ts'
import { getAllExtra, storeUnchecked } from '../../../base/settings/store.ts'
import { setManifestSource } from '../../../base/settings/stripSecrets.ts'
import { setProjectPlugins } from '../../../workspace/project/projectPlugins.ts'
import { pluginsForProjects } from '../../pluginChanges/pluginsForProjects.ts'
import { pluginManager } from '../manager.ts'
import { saveEntry } from '../registry.ts'

/** Lasts for the running test. `sent` gives the payloads that the page has got on a channel. */
export function freshProfile(files: Record<string, string> = {}) {
  const home = tempFolder(files)
  vi.stubEnv('HOME', home)
  vi.stubEnv('APPDATA', join(home, 'data'))
  vi.stubEnv('ARDUINO_DIRECTORIES_DATA', join(home, 'arduino'))
  vi.stubEnv('ARDUINO_CONFIG_FILE', undefined)
  onTestFinished(() => void vi.unstubAllEnvs())
  for (const key of Object.keys(getAllExtra())) storeUnchecked(key, undefined)

  setManifestSource(pluginManager.getManifest)
  setProjectPlugins(pluginsForProjects)

  const send = vi.fn()
  const sendMany = async (channel: string, payloads: unknown[]) => {
    for (const payload of payloads) send(channel, payload)
    return true
  }
  const untilConnected = async () => {}
  setDesktop({ page: { send, sendMany, untilConnected, isConnected: () => true } } as unknown as Shell)
  const sent = (channel: string) =>
    send.mock.calls.filter(([name]) => name === channel).map(([, payload]) => payload)
  return { home, sent }
}

export function manifestOf(id: string, rest: Partial<PluginManifest> = {}): PluginManifest {
  return { id, name: id.toUpperCase(), version: '1', ...rest }
}

/** Enters a plugin in the registry, without a folder. */
export function addPlugin(id: string, rest: Partial<PluginManifest> = {}, active = true): void {
  saveEntry(id, {
    manifest: manifestOf(id, rest),
    active,
    installedAt: 0,
    depsReady: true,
    sessionActivated: false,
  })
}
