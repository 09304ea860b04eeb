/** Texts in both languages, and how one is found and filled. */

export type Language = 'zh-CN' | 'en'

/** A table of texts by dotted key. A text may hold `{placeholders}`, the same ones in both languages. */
export type Texts = Record<string, readonly [chinese: string, english: string]>

export type TextValues = Record<string, string | number>

const PLURAL_ENDING = /(?<!http)\(s\)/g

/** The language for a locale tag such as "zh_TW.UTF-8" or "de-DE". */
export const languageOfLocale = (locale: string | undefined): Language =>
  locale?.toLowerCase().startsWith('zh') ? 'zh-CN' : 'en'

/** Makes the lookup of a table. An unknown key is its own text. */
export function textLookup<Table extends Texts>(table: Table) {
  return (key: keyof Table & string, language: Language = 'en', values?: TextValues): string => {
    const text = table[key]?.[language === 'zh-CN' ? 0 : 1] ?? key
    return values ? fillText(text, values) : text
  }
}

/**
 * Fills the placeholders; one without a value stays as it is. Nouns agree with the number before them: "{n} file(s)"
 * becomes "1 file" or "2 files".
 */
export function fillText(text: string, values: TextValues): string {
  return text.replace(/\{(\w+)\}([^{}]*)/g, (whole, name, rest) => {
    if (!Object.hasOwn(values, name)) return whole
    const value = String(values[name])
    return value + rest.replace(PLURAL_ENDING, value === '1' ? '' : 's')
  })
}
