/** How often the agent may look at pictures that it made itself during one turn. */

const VISION_WORDS = /识图|看图|看(下|看)?效果|效果图|截图|视觉|analyze_image|screenshot/gi
const PERMISSION_WORDS =
  /可以|可用|允许|准许|随意|随便|自行|自己(看|检查|查|判断|迭代|优化|调整|改)|尽管|直接用|放心用|用识图|用截图|开启识图|\b(may|can|allow|allowed|permission|feel free|yourself|go ahead|ok to|okay to|it'?s ok)\b/i
const NEGATION_WORDS = /不[要用需必能许准]|别用|禁止|无需|拒绝/
const NEGATION_REACH = 8
const ATTACHMENT_NOTE = /\[(?:图片|PDF):[^\]]*\]（路径:([^）]*)）/g

export type SelfCheckVerdict =
  { allow: true; max: number } | { allow: false; reason: 'budget-exhausted' | 'need-permission'; max: number }

/** Whether a message gives leave, and names looking at pictures at least once without a "do not" before it. */
export function detectVisionPermission(text: string): boolean {
  if (!PERMISSION_WORDS.test(text)) return false
  return [...text.matchAll(VISION_WORDS)].some(
    ({ index }) => !NEGATION_WORDS.test(text.slice(Math.max(0, index - NEGATION_REACH), index)),
  )
}

/** The pictures and documents that the user attached to a message; looking at these costs nothing. */
export function extractAttachedPaths(text: string): string[] {
  return Array.from(text.matchAll(ATTACHMENT_NOTE), ([, path = '']) => path.trim()).filter(Boolean)
}

export const visionSelfCheckMax = (granted: boolean): number => (granted ? 3 : 1)

export function shouldAllowSelfVisionCheck(checks: number, granted: boolean): SelfCheckVerdict {
  const max = visionSelfCheckMax(granted)
  if (checks < max) return { allow: true, max }
  return { allow: false, reason: granted ? 'budget-exhausted' : 'need-permission', max }
}
