/** A manifest has one language. The views and settings of the plugin that ships with the program have two, here. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { t } from '../../base/i18n/text.ts'

const TITLES = new Map<string, AppTextKey>([
  ['libraries', 'plugin.arduino.libraries'],
  ['platforms', 'plugin.arduino.platforms'],
  ['environment.arduino.additionalUrls', 'plugin.arduino.additionalUrls'],
])

/** By a view's id or a setting's key; nothing for any other plugin. */
export function shippedTitle(pluginId: string, id: string): string | undefined {
  const key = pluginId === ARDUINO_PLUGIN_ID && TITLES.get(id)
  return key ? t(key) : undefined
}
