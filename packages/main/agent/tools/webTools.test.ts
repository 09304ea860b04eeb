/*
 * Checks which stored model may lend its key to the web search: a model of another provider is
 * passed over, and so is a DeepSeek entry whose base URL names a different host.
 */
import { expect, test } from 'vitest'
import { setExtra } from '../../base/settings/store.ts'
import { deepSeekKey } from './webTools.ts'

const model = (provider: string, apiKey: string, baseURL = '') => {
  return { id: apiKey, provider, model: 'm', label: 'M', apiKey, baseURL }
}

test('a search uses the key of any DeepSeek model of the user, but not that of a gateway', () => {
  setExtra('customModels', [
    model('qwen', 'other'),
    model('deepseek', 'of a gateway', 'https://gateway.example/v1'),
  ])
  expect(deepSeekKey()).toBeUndefined()
  setExtra('customModels', [model('qwen', 'other'), model('deepseek', 'own', 'https://api.deepseek.com/v1')])
  expect(deepSeekKey()).toBe('own')
})
