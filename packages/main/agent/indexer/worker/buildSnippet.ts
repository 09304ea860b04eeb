import { cutText, cutTextFromEnd, cutWithEllipsis } from '@larkspan/core/text/cutText.ts'

const CHARS_BEFORE = 40
/** Chinese characters are twice as wide as others: after more of them, the hit would stand beyond the edge of its row. */
const CHINESE_CHARS_BEFORE = 16
const CHARS_AFTER = 60
const OPENING_CHARS = 120
const MAX_SNIPPET_CHARS = 300

/** The surroundings of the earliest token in the text, with that one marked; without any, the text's opening. */
export function buildSnippet(text: string, tokens: string[]): string {
  const hit = tokens.length > 0 && new RegExp(tokens.map(RegExp.escape).join('|'), 'i').exec(text)
  if (!hit) return cutText(text, OPENING_CHARS)
  const [before, after] = [text.slice(0, hit.index), text.slice(hit.index + hit[0].length)]
  const isChinese = /\p{Script=Han}/u.test(cutTextFromEnd(before, CHARS_BEFORE))
  const room = isChinese ? CHINESE_CHARS_BEFORE : CHARS_BEFORE
  const head = before.length > room ? `…${cutTextFromEnd(before, room)}` : before
  return cutText(`${head}<mark>${hit[0]}</mark>${cutWithEllipsis(after, CHARS_AFTER)}`, MAX_SNIPPET_CHARS)
}
