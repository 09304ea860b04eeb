import { expect, test } from 'vitest'
import { readableFailure } from './readableFailure.ts'

test.each([
  [
    'a reason in JSON',
    'Error: AI API error (401): {"error":{"message":"No such key","type":"auth"}}',
    'No such key',
  ],
  [
    'one that was cut',
    'AI API error (401): {"error":{"message":"No such key, and a lo',
    'No such key, and a lo…',
  ],
  ['one that was cut behind it', 'AI API error (401): {"error":{"message":"No such key","ty', 'No such key'],
])('%s is read without what wraps it', (_what, content, reason) => {
  expect(readableFailure(content)).toBe(`AI API error (401): ${reason}`)
})
