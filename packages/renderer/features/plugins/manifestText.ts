import { pluginText } from '@larkspan/core/plugins/shippedPluginText.ts'
import { preferences } from '../../base/state/preferences.ts'

/** A text of a plugin's manifest, in the user's language where it has that. */
export const manifestText = (pluginId: string | null, text: string): string =>
  pluginText(pluginId, text, preferences.getState().language)
