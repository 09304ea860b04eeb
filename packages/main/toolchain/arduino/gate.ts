/** Keeps requests from running the Arduino CLI while its plugin is missing or switched off. */
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { say } from '../../base/say.ts'
import { pluginManager } from '../plugins/manager.ts'

/** What the user must do first; null when the plugin is ready. */
export function arduinoGateError(): string | null {
  if (pluginManager.isActive(ARDUINO_PLUGIN_ID)) return null
  return say(
    pluginManager.getManifest(ARDUINO_PLUGIN_ID) ? 'toolchain.arduinoInactive' : 'toolchain.arduinoMissing',
  )
}

/** Why there is no CLI. With the plugin on, its download has just been tried. */
export const whyNoCli = (): string => arduinoGateError() ?? say('arduinoCli.fetchFailed')

/** A question that the gate stops gets the empty answer. */
export const gatedQuery = async <T>(empty: NoInfer<T>, ask: () => Promise<T>): Promise<T> =>
  arduinoGateError() ? empty : ask()

/** A change that the gate stops is rejected with what the user must do first. */
export async function gatedChange(change: () => void | Promise<void>): Promise<void> {
  const refusal = arduinoGateError()
  if (refusal) throw new Error(refusal)
  await change()
}
