import type { Language } from '../i18n/lookup.ts'
import { tShared } from '../i18n/texts/sharedTexts.ts'

/** Cuts a text to a length without leaving half a character: services refuse a lone surrogate. */
export function cutText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text
  return text.slice(0, isHighSurrogate(text.charCodeAt(maxLength - 1)) ? maxLength - 1 : maxLength)
}

/** The same, with an ellipsis after a cut. */
export const cutWithEllipsis = (text: string, maxLength: number): string =>
  text.length > maxLength ? `${cutText(text, maxLength)}…` : text

/** Says so when it cuts, for a reader that would take the beginning for the whole. */
export function cutWithMarker(text: string, maxLength: number, language: Language = 'zh-CN'): string {
  return text.length > maxLength ? cutText(text, maxLength) + tShared('common.cut', language) : text
}

/** The end of a text, by the same rule. */
export function cutTextFromEnd(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text
  const start = text.length - maxLength
  return text.slice(isLowSurrogate(text.charCodeAt(start)) ? start + 1 : start)
}

/** Both ends of a long text: what somebody wants often stands below the log that they have pasted. */
export const cutMiddle = (text: string, maxLength: number): string =>
  text.length > maxLength ? `${cutText(text, maxLength / 2)}…${cutTextFromEnd(text, maxLength / 2)}` : text

const isHighSurrogate = (unit: number) => unit >= 0xd800 && unit <= 0xdbff
const isLowSurrogate = (unit: number) => unit >= 0xdc00 && unit <= 0xdfff
