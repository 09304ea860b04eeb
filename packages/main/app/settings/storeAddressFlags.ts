/**
 * The addresses of the services around the program have no built-in value and no page in Settings, and the settings
 * file is not for editing. They are set once from the command line: `npm start -- --accountApiBase=https://…/api`.
 */
import { errorText } from '@larkspan/core/result.ts'
import { assertHttpsOrLocal } from '@larkspan/system/net/baseUrls.ts'
import { sendToPage } from '../../base/events.ts'
import { appLanguage } from '../../base/say.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'

const ADDRESSES = ['accountApiBase', 'updateFeedUrl', 'websiteUrl'] as const

export function storeAddressFlags(args = process.argv): void {
  for (const key of ADDRESSES) {
    const address = args.findLast((arg) => arg.startsWith(`--${key}=`))?.replace(/^[^=]*=/, '')
    if (address === undefined || (key === 'accountApiBase' && !mayGetTokens(address))) continue
    if (address === getExtra(key)) continue
    setExtra(key, address)
    if (key === 'accountApiBase') {
      // One service's token must never be shown to another.
      setExtra('accountToken', '')
      setExtra('accountUser', undefined)
    }
    sendToPage('config:changed', { key })
  }
}

/** Whoever gives an address that would be left out must hear why. An empty one takes the service away. */
function mayGetTokens(address: string): boolean {
  try {
    if (address) assertHttpsOrLocal(address, '--accountApiBase', appLanguage())
    return true
  } catch (error) {
    console.error(`[Account] ${errorText(error)}`)
    return false
  }
}
