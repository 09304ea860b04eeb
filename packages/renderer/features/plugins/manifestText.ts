/** A manifest has one language. The plugin that ships with the program has two, through the page's table. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { shippedPluginTexts } from '@larkspan/core/i18n/texts/shippedPluginTexts.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { t } from '../../base/i18n/text.ts'

const KEYS = new Map<string, AppTextKey>(
  Object.entries(shippedPluginTexts).map(([key, [chinese]]) => [chinese, key as AppTextKey]),
)

/** A text of a plugin's manifest as it is shown. Only the first line is translated: in a tool's description the rest is for the model. */
export function manifestText(pluginId: string | null, text: string): string {
  if (pluginId !== ARDUINO_PLUGIN_ID) return text
  return text.replace(/^.+/, (line) => {
    const key = KEYS.get(line)
    return key ? t(key) : line
  })
}
