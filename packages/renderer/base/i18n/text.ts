/** Texts in the language of the interface: `useText()` in components, which redraw when it changes, `t` elsewhere. */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Language, TextValues } from '@larkspan/core/i18n/lookup.ts'
import { preferences } from '../state/preferences.ts'

export type Translate = (key: AppTextKey, values?: TextValues) => string

/** One function for each language, so that a change of identity means a change of language. */
export const lookups: Record<Language, Translate> = {
  'zh-CN': (key, values) => tApp(key, 'zh-CN', values),
  en: (key, values) => tApp(key, 'en', values),
}

export const t: Translate = (key, values) => lookups[preferences.getState().language](key, values)

export const useUiLanguage = (): Language => preferences((state) => state.language)

/** For dates. English writes them in several ways, so there the computer's own is taken. */
export const dateLocale = (language = preferences.getState().language): Language | undefined =>
  language === 'en' ? undefined : language

export const useText = (): Translate => lookups[useUiLanguage()]
