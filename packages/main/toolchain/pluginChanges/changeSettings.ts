/** Changing a plugin's settings with all that follows: what runs for it must not keep the old ones. */
import { isDeepStrictEqual } from 'node:util'
import { declaredSettings } from '@larkspan/core/plugins/declaredSettings.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import type { PluginSettings, SettingsWriteResult } from '@larkspan/core/types/plugin-runtime.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { reconfigureArduinoCli } from '../arduino/reconfigureArduinoCli.ts'
import { restartBackend } from '../backends/backendManager.ts'
import { detectToolchain } from '../detection/detect.ts'
import { checkSettingsPatch } from '../plugins/checkSettingsPatch.ts'
import { registerCapabilities } from '../plugins/contributions.ts'
import { pluginManager } from '../plugins/manager.ts'
import { setPluginSettings, settingInForce } from '../plugins/settings.ts'
import { stdioBridge } from '../stdioBackends/stdioBridge.ts'
import { syncPluginConnections } from './pluginPrograms.ts'

/**
 * Answers once what needs a restart has had it, but for the Arduino CLI, whose builds may take minutes. A refusal leaves
 * the settings as they were.
 */
export async function changeSettings(id: string, patch: PluginSettings): Promise<SettingsWriteResult> {
  const manifest = pluginManager.getManifest(id)
  if (!manifest) return { ok: false, error: say('plugins.notInstalled', { id }) }
  const error = checkSettingsPatch(manifest, patch)
  if (error) return { ok: false, error }
  const needRestart = declaredSettings(manifest).filter(({ restartRequired }) => restartRequired)
  const inForce = () => needRestart.map(({ key }) => settingInForce(id, key))
  const before = inForce()
  const result = setPluginSettings(id, patch)
  if (!result.ok) return result
  sendToPage(`pluginSettings:${id}:changed`, result.settings)

  if (manifest.detection && 'manualPath' in patch)
    sendToPage('toolchain:statusChanged', { pluginId: id, ...detectToolchain(id) })
  const inCommandLines = JSON.stringify(manifest.mcpServers ?? []).includes('{settings.')
  if (inCommandLines && pluginManager.isActive(id)) registerCapabilities(manifest)
  syncPluginConnections()
  // The form sends every setting, and one that stays the same must not end a compile.
  if (!isDeepStrictEqual(before, inForce())) {
    // The daemon is the Arduino plugin's only backend.
    reconfigureArduinoCli()
    await stdioBridge.stopPlugin(id)
    if (id !== ARDUINO_PLUGIN_ID) await restartBackend(id)
  }
  return result
}
