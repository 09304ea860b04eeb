import { expect, test, vi } from 'vitest'
import { answerRequest } from './answerRequest.ts'
import { handlers } from './handlers.ts'
import { missingHandler } from './missing.ts'

test('nothing that is built still stands in the list of what is missing', () => {
  expect(Object.keys(handlers).filter(missingHandler)).toEqual([])
})

test('what is missing fails in the form of its family', async () => {
  expect(await answerRequest('product:packageDigest', {})).toEqual({
    ok: false,
    error: expect.stringContaining('product:packageDigest'),
  })
})

test.each([
  ['constructor', undefined, 'No handler for constructor'],
  ['project:save', undefined, 'project:save: path: expected a text'],
  ['config:get', { key: 7 }, 'config:get: key: expected a text'],
])('%s with %j is rejected, and logged once', async (channel, input, message) => {
  using warn = vi.spyOn(console, 'warn')
  await expect(answerRequest(channel, input)).rejects.toThrow(message)
  expect(warn.mock.calls).toEqual([[`[Request] ${channel} failed:`, message]])
})
