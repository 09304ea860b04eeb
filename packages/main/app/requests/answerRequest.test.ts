import { expect, test, vi } from 'vitest'
import { answerRequest } from './answerRequest.ts'

test.each([
  ['constructor', undefined, 'No handler for constructor'],
  ['project:save', undefined, 'project:save: path: expected a text'],
  ['config:get', { key: 7 }, 'config:get: key: expected a text'],
])('%s with %j is rejected, and logged once', async (channel, input, message) => {
  using warn = vi.spyOn(console, 'warn')
  await expect(answerRequest(channel, input)).rejects.toThrow(message)
  expect(warn.mock.calls).toEqual([[`[Request] ${channel} failed:`, message]])
})
