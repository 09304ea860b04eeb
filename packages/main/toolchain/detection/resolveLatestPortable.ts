import { say } from '../../base/say.ts'
import { requirePublicAddress } from '../plugins/requirePublicAddress.ts'

const LISTING_TIMEOUT_MS = 30_000

/** The newest file of a web server's folder listing that fits a pattern with `*`. Throws when there is no listing. */
export async function resolveLatestPortable(folderUrl: string, pattern: string): Promise<string | undefined> {
  await requirePublicAddress(folderUrl)
  const response = await fetch(folderUrl, { signal: AbortSignal.timeout(LISTING_TIMEOUT_MS) })
  if (!response.ok) throw new Error(say('installer.listingStatus', { status: response.status }))
  const fits = new RegExp(`^${pattern.split('*').map(RegExp.escape).join('.*')}$`)
  const links = (await response.text()).match(/(?<=href=")[^"?][^"]*/g) ?? []
  return links.filter((name) => fits.test(name)).sort((a, b) => (ageKey(a) < ageKey(b) ? 1 : -1))[0]
}

/** The numbers in a name decide, so that 5.10 comes after 5.2; among equals, the name itself. */
function ageKey(name: string): string {
  const numbers = (name.match(/\d+/g) ?? []).map((digits) => digits.padStart(8, '0'))
  return `${numbers.join('')} ${name}`
}
