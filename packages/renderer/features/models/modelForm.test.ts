import { expect, test, vi } from 'vitest'
import { EMPTY_FORM, modelDisplayName, modelOf, OTHER, problemOf } from './modelForm.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test.each([
  ['localhost：11434、v1/', 'http://localhost:11434/v1'],
  ['[::1]:8080', 'http://[::1]:8080'],
  ['192.168.1.20:1234/v1', 'http://192.168.1.20:1234/v1'],
  ['nas.local:1234/v1', 'http://nas.local:1234/v1'],
  ['api.example.com:8443/v1', 'https://api.example.com:8443/v1'],
  ['api。example。com/v1/chat/completions', 'https://api.example.com/v1'],
  ['http://example.com/v1beta/openai//', 'http://example.com/v1beta/openai'],
  ['https://example.com/completions', 'https://example.com/completions'],
])('the address "%s" is %s', (typed, baseURL) => {
  expect(modelOf({ ...EMPTY_FORM, baseURL: typed })).toMatchObject({ baseURL })
})

test.each([
  ['claude-sonnet-5-6', 'Claude Sonnet 5.6'],
  ['doubao-seed-2-1-lite-260915', 'Doubao Seed 2.1 Lite 260915'],
  ['moonshot/kimi-k2', 'Moonshot Kimi K2'],
  ['gpt-4-1106-preview', 'Gpt 4 1106 Preview'],
])('the model %s is called %s', (id, name) => {
  expect(modelDisplayName(id)).toBe(name)
})

test.each([
  ['example.com', 'key', undefined],
  ['', 'key', 'ai.custom.err.baseUrl'],
  ['example.com', '密钥：key', 'ai.custom.err.invalidKey'],
  ['example.com', '', 'ai.custom.err.key'],
  ['localhost:1234', '', undefined],
])('of the address "%s" with the key "%s", %s is said without asking it', (baseURL, apiKey, problem) => {
  const form = { ...EMPTY_FORM, provider: OTHER, choice: 'm', baseURL, apiKey }
  expect(problemOf(modelOf(form))).toBe(problem)
})
