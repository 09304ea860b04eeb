/** A manifest has one language. Those of the plugins that ship with the program have two, through a table. */
import type { Language } from '../i18n/lookup.ts'
import { shippedPluginTexts } from '../i18n/texts/shippedPluginTexts.ts'
import { SHIPPED_PLUGIN_IDS } from '../types/plugin.ts'

const ROWS = new Map(Object.values(shippedPluginTexts).map((row) => [row[0] as string, row]))

/** The first line of a text of a shipped plugin's manifest; nothing for any other text. */
export function shippedPluginText(text: string, language: Language): string | undefined {
  const [firstLine = ''] = text.split('\n', 1)
  return ROWS.get(firstLine)?.[language === 'zh-CN' ? 0 : 1]
}

/** A text of a plugin's manifest as it is shown. Below its first line, a description of a shipped plugin is for the model. */
export const pluginText = (pluginId: string | null, text: string, language: Language): string =>
  (SHIPPED_PLUGIN_IDS.includes(pluginId ?? '') && shippedPluginText(text, language)) || text
