/**
 * The addresses of the services around the program have no built-in value and no page in Settings, and the settings
 * file is not for editing. They are set once from the command line: `npm start -- --accountApiBase=https://…/api`.
 */
import { sendToPage } from '../../base/events.ts'
import { getExtra, setExtra } from '../../base/settings/store.ts'

const ADDRESSES = ['accountApiBase', 'updateFeedUrl', 'websiteUrl'] as const

export function storeAddressFlags(args = process.argv): void {
  for (const key of ADDRESSES) {
    const address = args.findLast((arg) => arg.startsWith(`--${key}=`))?.replace(/^[^=]*=/, '')
    if (address === undefined || address === getExtra(key)) continue
    setExtra(key, address)
    if (key === 'accountApiBase') {
      // One service's token must never be shown to another.
      setExtra('accountToken', '')
      setExtra('accountUser', undefined)
    }
    sendToPage('config:changed', { key })
  }
}
