/** The core process's own texts, in the language that the user has set. */
import type { Language, TextValues } from '@larkspan/core/i18n/lookup.ts'
import { type MainTextKey, tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { getLanguage } from './settings/store.ts'

export const appLanguage = (): Language => (getLanguage() === 'en' ? 'en' : 'zh-CN')

export const say = (key: MainTextKey, values?: TextValues): string => tMain(key, appLanguage(), values)
