/** A manifest's texts, in the user's language where it has them. */
import { shippedPluginText } from '@larkspan/core/plugins/shippedPluginText.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { preferences } from '../../base/state/preferences.ts'

/** A text of a plugin's manifest as it is shown. Below its first line, a description of the shipped plugin is for the model. */
export function manifestText(pluginId: string | null, text: string): string {
  const shipped = pluginId === ARDUINO_PLUGIN_ID && shippedPluginText(text, preferences.getState().language)
  return shipped || text
}
