import type { Texts } from '../lookup.ts'

export const backoffTexts = {
  hours: ['{n} 小时', '{n} h'],
  minutes: ['{n} 分钟', '{n} min'],
  seconds: ['{n} 秒', '{n} s'],
  ladder: ['{steps}（之后保持最疏档）', '{steps}, then always the longest'],
} satisfies Texts
