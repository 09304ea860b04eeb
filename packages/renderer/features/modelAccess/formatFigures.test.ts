import { expect, test } from 'vitest'
import { inputTokensOf } from './formatFigures.ts'

test.each([
  { promptTokens: 254, cacheReadInPromptTokens: false },
  { promptTokens: 20_000, cacheReadInPromptTokens: true },
])('the input is all that was sent, wherever the service counts its cache: %o', (counts) => {
  const cache = { cacheReadTokens: 19_000, cacheCreationTokens: 746 }
  expect(inputTokensOf({ ...counts, ...cache, completionTokens: 9, totalTokens: 20_009 })).toBe(20_000)
})
