/** A manifest has one language. The plugin that ships with the program has two, through a table. */
import type { Language } from '../i18n/lookup.ts'
import { shippedPluginTexts } from '../i18n/texts/shippedPluginTexts.ts'

const ROWS = new Map(Object.values(shippedPluginTexts).map((row) => [row[0] as string, row]))

/** The first line of a text of the shipped plugin's manifest; nothing for any other text. */
export function shippedPluginText(text: string, language: Language): string | undefined {
  const [firstLine = ''] = text.split('\n', 1)
  return ROWS.get(firstLine)?.[language === 'zh-CN' ? 0 : 1]
}
