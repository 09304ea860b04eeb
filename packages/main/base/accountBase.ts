/** The one address of the account service. The program has none built in: it is the setting `accountApiBase`. */
import { assertHttpsOrLocal, stripTrailingSlash } from '@larkspan/system/net/baseUrls.ts'
import { getExtra } from './settings/store.ts'

/** Without a slash at its end. Empty when none is set, and when a token sent there would travel in the clear. */
export function accountBase(): string {
  const base = stripTrailingSlash(getExtra('accountApiBase').trim())
  try {
    if (base) assertHttpsOrLocal(base, 'accountApiBase')
    return base
  } catch {
    return ''
  }
}
