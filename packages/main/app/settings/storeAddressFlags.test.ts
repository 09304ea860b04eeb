import { expect, test } from 'vitest'
import { getExtra, setExtra } from '../../base/settings/store.ts'
import { storeAddressFlags } from './storeAddressFlags.ts'

test('an address is stored from the command line, and only a new account service signs the user out', () => {
  setExtra('accountApiBase', 'https://one/api')
  setExtra('accountToken', 'secret')
  storeAddressFlags(['--headless', '--accountApiBase=https://one/api', '--updateFeedUrl=https://feed/?a=b'])
  expect([getExtra('accountToken'), getExtra('updateFeedUrl')]).toEqual(['secret', 'https://feed/?a=b'])
  storeAddressFlags(['--accountApiBase=https://two/api'])
  expect([getExtra('accountToken'), getExtra('accountApiBase')]).toEqual(['', 'https://two/api'])
})
