import { localServer } from '@larkspan/system/testing/localServer.ts'
import { expect, test } from 'vitest'
import { setExtra } from '../base/settings/store.ts'
import { freshProfile } from '../toolchain/plugins/testing/freshProfile.ts'
import { listProviders } from './listProviders.ts'

test('the list of services cannot send the key for a known one to another host', async () => {
  freshProfile()
  const body = [
    { type: 'deepseek', displayName: 'New name', baseURL: 'https://a.test' },
    { type: 'openai', baseURL: 'https://api.openai.com/v2' },
    { type: 'unknown', baseURL: 'https://b.test' },
  ]
  setExtra('accountApiBase', (await localServer(() => ({ body }))).url)
  expect(await listProviders()).toMatchObject([
    { displayName: 'New name', baseURL: 'https://api.deepseek.com' },
    { baseURL: 'https://api.openai.com/v2' },
    { baseURL: 'https://b.test' },
  ])
})
