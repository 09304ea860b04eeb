/** A manifest has one language. The plugin that ships with the program has two, through the page's table. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { shippedPluginTexts } from '@larkspan/core/i18n/texts/shippedPluginTexts.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { t } from '../../base/i18n/text.ts'

const KEYS = new Map<string, AppTextKey>(
  Object.entries(shippedPluginTexts).map(([key, [chinese]]) => [chinese, key as AppTextKey]),
)

/** A text of a plugin's manifest as it is shown. Below its first line, a description of the shipped plugin is for the model. */
export function manifestText(pluginId: string | null, text: string): string {
  const [firstLine = ''] = text.split('\n', 1)
  const key = pluginId === ARDUINO_PLUGIN_ID && KEYS.get(firstLine)
  return key ? t(key) : text
}
