/** The bridge's own texts, in the language that the page shows. */
import { languageOfLocale, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { connectionTexts } from '@larkspan/core/i18n/texts/connectionTexts.ts'

const lookUp = textLookup(connectionTexts)

export const connectionText = (key: keyof typeof connectionTexts): string =>
  lookUp(key, languageOfLocale(document.documentElement.lang))
