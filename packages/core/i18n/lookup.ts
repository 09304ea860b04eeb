/** Texts in both languages, and how one is found and filled. */

export type Language = 'zh-CN' | 'en'

/** A table of texts by dotted key. A text may hold `{placeholders}`, the same ones in both languages. */
export type Texts = Record<string, readonly [chinese: string, english: string]>

export type TextValues = Record<string, string | number>

/** The language for a locale tag such as "zh_TW.UTF-8" or "de-DE". */
export const languageOfLocale = (locale: string | undefined): Language =>
  locale?.toLowerCase().startsWith('zh') ? 'zh-CN' : 'en'

/** Makes the lookup of a table. A placeholder without a value stays as it is; an unknown key is its own text. */
export function textLookup<Table extends Texts>(table: Table) {
  return (key: keyof Table & string, language: Language = 'en', values?: TextValues): string => {
    const text = table[key]?.[language === 'zh-CN' ? 0 : 1] ?? key
    if (!values) return text
    return text.replace(/\{(\w+)\}/g, (whole, name) =>
      Object.hasOwn(values, name) ? String(values[name]) : whole,
    )
  }
}
