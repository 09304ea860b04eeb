/** The page's requests about plugins: listing, installing, switching, and their settings. */

import { attempt, errorText } from '@larkspan/core/result.ts'
import type {
  PluginListItem,
  PluginSettings,
  SettingsWriteResult,
} from '@larkspan/core/types/plugin-runtime.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { chosenFolders, pickedFiles } from '../../workspace/project/trust.ts'
import { reconfigureArduinoCli } from '../arduino/reconfigureArduinoCli.ts'
import { ensureBackend } from '../backends/backendManager.ts'
import { setPluginActive } from './activation.ts'
import { checkSettingsPatch, needsRestart } from './checkSettingsPatch.ts'
import { registerCapabilities } from './contributions.ts'
import { retryDeps } from './dependencies.ts'
import { installFromDir, installFromZip, uninstallPlugin } from './install.ts'
import { pluginManager } from './manager.ts'
import { fetchMarketPlugins, hasMarket, installPluginFromMarket } from './market.ts'
import { syncPluginConnections } from './pluginPrograms.ts'
import { listProjectTypes } from './projectTypes.ts'
import { getPluginSettings, setPluginSettings } from './settings.ts'

export const pluginHandlers = {
  'plugins:list': pluginManager.list,
  'plugins:getManifest': ({ id }) => pluginManager.getManifest(id),
  'plugins:getSettings': ({ id }) => getPluginSettings(id),
  'plugins:setSettings': ({ id, patch }) => changeSettings(id, patch),
  'plugins:setActive': ({ id, active }) => setPluginActive(id, active),
  'plugins:installFromPath': ({ path }) =>
    attempt(async () => ({ plugin: await installChosen(path.trim()) })),
  'plugins:uninstall': ({ id }) => attempt(() => uninstallPlugin(id.trim()).then(() => ({}))),
  'plugins:marketList': () => (hasMarket() ? fetchMarketPlugins() : null),
  'plugins:marketInstall': ({ id }) => installPluginFromMarket(id),

  'plugins:retryDeps': async ({ id }) => {
    try {
      const result = await retryDeps(id)
      if (result.depsReady) await ensureBackend(id)
      syncPluginConnections()
      return result
    } catch (error) {
      return { ok: false, depsReady: false, error: errorText(error) }
    }
  },

  'projectTypes:list': listProjectTypes,
} satisfies SomeHandlers

/** A plugin runs programs, so the page may install only what the user has chosen in a dialog. */
function installChosen(path: string): Promise<PluginListItem> {
  if (!path) throw new Error(say('plugins.install.emptyPath'))
  const isZip = /\.zip$/i.test(path)
  if (!(isZip ? pickedFiles : chosenFolders).has(path)) throw new Error(say('plugins.install.notChosen'))
  return isZip ? installFromZip(path) : installFromDir(path)
}

async function changeSettings(id: string, patch: PluginSettings): Promise<SettingsWriteResult> {
  const manifest = pluginManager.getManifest(id)
  if (!manifest) return { ok: false, error: say('plugins.notInstalled', { id }) }
  const error = checkSettingsPatch(manifest, patch)
  if (error) return { ok: false, error }
  const result = setPluginSettings(id, patch)
  if (!result.ok) return result
  sendToPage(`pluginSettings:${id}:changed`, result.settings)
  // Otherwise a server would keep the key that it was started with, and a broker its old address.
  const inCommandLines = JSON.stringify(manifest.mcpServers ?? []).includes('{settings.')
  if (inCommandLines && pluginManager.isActive(id)) registerCapabilities(manifest)
  syncPluginConnections()
  if (needsRestart(manifest, patch)) await reconfigureArduinoCli()
  return result
}
