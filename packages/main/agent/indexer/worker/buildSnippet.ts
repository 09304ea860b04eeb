import { cutText, cutTextFromEnd, cutWithEllipsis } from '@larkspan/core/text/cutText.ts'

const CHARS_BEFORE = 40
/** Chinese characters are twice as wide as others: after more of them, the hit would stand beyond the edge of its row. */
const CHINESE_CHARS_BEFORE = 16
const CHARS_AFTER = 60
const OPENING_CHARS = 120
const MAX_SNIPPET_CHARS = 300

/** The text around the first of the tokens where they stand together, else around the earliest; without any, its opening. */
export function buildSnippet(text: string, tokens: string[]): string {
  const words = tokens.map(RegExp.escape)
  const find = (pattern: string) => new RegExp(pattern, 'i').exec(text)
  const hit = words.length > 0 && (find(`(?=${words.join('\\s+')})${words[0]}`) ?? find(words.join('|')))
  if (!hit) return cutText(text, OPENING_CHARS)
  const [before, after] = [text.slice(0, hit.index), text.slice(hit.index + hit[0].length)]
  const isChinese = /\p{Script=Han}/u.test(cutTextFromEnd(before, CHARS_BEFORE))
  const room = isChinese ? CHINESE_CHARS_BEFORE : CHARS_BEFORE
  const head = before.length > room ? `…${cutTextFromEnd(before, room)}` : before
  return cutText(`${head}<mark>${hit[0]}</mark>${cutWithEllipsis(after, CHARS_AFTER)}`, MAX_SNIPPET_CHARS)
}
