/**
 * The addresses of the services around the program have no built-in value and no page in Settings, and the settings
 * file is not for editing. They are set once from the command line: `npm start -- --accountApiBase=https://…/api`.
 */
import { parseArgs } from 'node:util'
import { textLookup } from '@larkspan/core/i18n/lookup.ts'
import { addressTexts } from '@larkspan/core/i18n/texts/addressTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import { assertHttpsOrLocal } from '@larkspan/system/net/baseUrls.ts'
import { sendToPage } from '../../base/events.ts'
import { appLanguage } from '../../base/say.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'

const ADDRESSES = ['accountApiBase', 'updateFeedUrl', 'websiteUrl'] as const
const OPTIONS = Object.fromEntries(ADDRESSES.map((key) => [key, { type: 'string' as const }]))

export function storeAddressFlags(args = process.argv): void {
  const { values } = parseArgs({ args, options: OPTIONS, strict: false })
  for (const key of ADDRESSES) {
    const address = values[key]
    if (typeof address !== 'string' || address === getExtra(key) || !isUsable(key, address)) continue
    setExtra(key, address)
    if (key === 'accountApiBase') {
      // One service's token must never be shown to another.
      setExtra('accountToken', '')
      setExtra('accountUser', undefined)
    }
    sendToPage('config:changed', { key })
  }
}

/** Whoever gives an address that would be of no use must hear why. An empty one takes the service away. */
function isUsable(key: (typeof ADDRESSES)[number], address: string): boolean {
  if (!address) return true
  const label = `--${key}`
  try {
    // Tokens go there.
    if (key === 'accountApiBase') assertHttpsOrLocal(address, label, appLanguage())
    else if (!URL.canParse(address))
      throw new Error(textLookup(addressTexts)('notUrl', appLanguage(), { label, base: address }))
    return true
  } catch (error) {
    console.error(`[Config] ${errorText(error)}`)
    return false
  }
}
