import { expect, test } from 'vitest'
import { isFastModel, isStrongModel, modelFamily } from './modelTiers.ts'

test.each([
  ['claude', 'claude', 'strong'],
  ['anthropic/claude-3.5-haiku', 'claude', 'fast'],
  ['gpt-4o', 'gpt', 'strong'],
  ['o3-mini', 'gpt', 'fast'],
  ['gemini-2.5-pro', 'gemini', 'strong'],
  ['deepseek-v4-pro', 'deepseek', 'neither'],
  ['MiniMax-M3', 'qwen', 'neither'],
  ['MiniMax-M3.1-Flash', 'qwen', 'fast'],
  ['solo1', 'gpt', 'neither'],
  ['', 'default', 'neither'],
])('"%s" is of the family %s, and %s', (label, family, tier) => {
  expect([modelFamily(label), isStrongModel(label), isFastModel(label)]).toEqual([
    family,
    tier === 'strong',
    tier === 'fast',
  ])
})
