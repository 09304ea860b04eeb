import { expect, test, vi } from 'vitest'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import { storeAddressFlags } from './storeAddressFlags.ts'

test('an address is stored from the command line, and only a new account service signs the user out', () => {
  setExtra('accountApiBase', 'https://one/api')
  setExtra('accountToken', 'secret')
  storeAddressFlags(['--headless', '--accountApiBase=https://one/api', '--updateFeedUrl=https://feed/?a=b'])
  expect([getExtra('accountToken'), getExtra('updateFeedUrl')]).toEqual(['secret', 'https://feed/?a=b'])
  storeAddressFlags(['--accountApiBase', 'https://two/api'])
  expect([getExtra('accountToken'), getExtra('accountApiBase')]).toEqual(['', 'https://two/api'])
})

test.each([
  ['accountApiBase', 'http://10.0.0.5:8080/api'],
  ['accountApiBase', 'accounts.example.com/api'],
  ['updateFeedUrl', 'example.com/feed'],
] as const)('%s "%s" is refused aloud, and the former one stays', (key, address) => {
  using log = vi.spyOn(console, 'error').mockReturnValue()
  setExtra(key, 'https://one/api')
  setExtra('accountToken', 'secret')
  storeAddressFlags([`--${key}=${address}`])
  expect([getExtra(key), getExtra('accountToken')]).toEqual(['https://one/api', 'secret'])
  expect(log.mock.lastCall?.[0]).toContain(address)
})
