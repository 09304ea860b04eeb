/** What a speech service sends, made fit for the composer. */

const ZERO_WIDTH = /[\u200B-\u200F\uFEFF]/g
const CONTROL_BUT_BLANK = /(?![\t\r\n])\p{Cc}/gu

/** One line, with single blanks. */
export function normalizeTranscript(text: string): string {
  return text
    .replace(ZERO_WIDTH, '')
    .replace(CONTROL_BUT_BLANK, '')
    .replace(/[\r\n\t \u3000]+/g, ' ')
    .trim()
}

export const hasSpeechContent = (text: string): boolean => /[\p{L}\p{N}]/u.test(text)
