import type { Texts } from '../lookup.ts'

export const missingTexts = {
  'missing.feature': ['此版本尚不提供该功能（{name}）', 'This version does not offer that yet ({name})'],
} satisfies Texts
