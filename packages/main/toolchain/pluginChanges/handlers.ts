/** The page's requests about plugins: listing, installing, switching, and their settings. */

import { validateManifest } from '@larkspan/core/plugins/validateManifest.ts'
import { attempt, errorText } from '@larkspan/core/result.ts'
import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { chosenFolders, pickedFiles } from '../../workspace/project/trust.ts'
import { ensureBackend } from '../backends/backendManager.ts'
import { retryDeps } from '../plugins/dependencies.ts'
import { pluginManager } from '../plugins/manager.ts'
import { listProjectTypes } from '../plugins/projectTypes.ts'
import { readManifest } from '../plugins/readManifest.ts'
import { getPluginSettings } from '../plugins/settings.ts'
import { setPluginActive } from './activation.ts'
import { changeSettings } from './changeSettings.ts'
import { installFromDir, installFromZip, uninstallPlugin } from './install.ts'
import { hasMarket, installPluginFromMarket, readMarket } from './market.ts'
import { packageProblems } from './packageProblems.ts'
import { syncPluginConnections } from './pluginPrograms.ts'

export const pluginHandlers = {
  'plugins:list': pluginManager.list,
  'plugins:getManifest': ({ id }) => pluginManager.getManifest(id),
  'plugins:getSettings': ({ id }) => getPluginSettings(id),
  'plugins:setSettings': ({ id, patch }) => changeSettings(id, patch),
  'plugins:setActive': ({ id, active }) => setPluginActive(id, active),
  'plugins:installFromPath': ({ path }) =>
    attempt(async () => ({ plugin: await installChosen(path.trim()) })),
  'plugins:uninstall': ({ id }) => attempt(() => uninstallPlugin(id.trim()).then(() => ({}))),
  'plugins:marketList': async () => {
    const market = await readMarket()
    return market.plugins.length > 0 || hasMarket() ? market : null
  },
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
async function installChosen(path: string): Promise<PluginListItem> {
  if (!path) throw new Error(say('plugins.install.emptyPath'))
  const isZip = /\.zip$/i.test(path)
  if (!(isZip ? pickedFiles : chosenFolders).has(path)) throw new Error(say('plugins.install.notChosen'))
  if (isZip) return installFromZip(path)
  // A folder is its author's way, who is told of every mistake at once, also of those with which it installs.
  let problems: string[] = []
  readManifest(path, (manifest, language) => {
    problems = packageProblems(manifest, language, path)
    return validateManifest(manifest, language).length > 0 ? problems : []
  })
  const plugin = await installFromDir(path)
  if (problems.length === 0) return plugin
  const list = problems.map((problem) => `\n- ${problem}`).join('')
  return { ...plugin, mistakes: say('plugins.manifest.mistakes', { problems: list }) }
}
