import type { Texts } from '../lookup.ts'

/** What both the page and the core process use. */
export const sharedTexts = {
  'common.listSeparator': ['、', ', '],
} satisfies Texts
