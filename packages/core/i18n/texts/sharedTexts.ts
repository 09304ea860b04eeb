import { type Texts, textLookup } from '../lookup.ts'

/** What both the page and the core process use. */
export const sharedTexts = {
  'common.listSeparator': ['、', ', '],
  'common.clauseSeparator': ['；', '; '],
  'common.labelled': ['{label}：{text}', '{label}: {text}'],
  'common.cut': ['…(已截断)', '…(cut)'],
  'common.withNote': ['{text}（{note}）', '{text} ({note})'],
} satisfies Texts

export const tShared = textLookup(sharedTexts)
