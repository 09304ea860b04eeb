/** The text of a page, line by line from the top. Columns are not told apart. */
import type { PDFPageProxy } from 'pdfjs-dist'

/** In the page's units, 1/72 inch. */
const SAME_LINE = 3
const WORD_GAP = 1
const GUESSED_CHAR_WIDTH = 5
/** The part of the height, at either end, that holds running heads and page numbers. */
const MARGIN = 0.03

/** Browsers print some characters as the radicals that look like them, which no search would find. */
const RADICALS = /[\u2E80-\u2FDF]/g
/** Pairs of a radical and its character, where Unicode has no simplified one for it. */
const SIMPLIFIED =
  '⺠民⻁虎⻄西⻅见⻆角⻉贝⻋车⻓长⻔门⻘青⻚页⻛风⻜飞⻝食⻢马⻣骨⻥鱼⻦鸟⻧卤⻨麦⻩黄⻬齐⻮齿⻰龙⼾户'

interface Item {
  text: string
  x: number
  y: number
  width: number
}

export async function readPageText(page: PDFPageProxy): Promise<string> {
  // Places as they are seen: a page may be turned, and its box need not begin at 0.
  const view = page.getViewport({ scale: 1 })
  const items = (await page.getTextContent()).items.flatMap((item): Item[] => {
    if (!('str' in item) || !item.str) return []
    const [x = 0, y = 0] = view.convertToViewportPoint(item.transform[4], item.transform[5])
    const isInMargin = y < view.height * MARGIN || y > view.height * (1 - MARGIN)
    return isInMargin
      ? []
      : [{ text: item.str, x, y, width: item.width || item.str.length * GUESSED_CHAR_WIDTH }]
  })
  page.cleanup()
  const text = linesOf(items).map(joinLine).join('\n').trim()
  return text.replace(RADICALS, characterOf)
}

function characterOf(radical: string): string {
  const at = SIMPLIFIED.indexOf(radical)
  return at < 0 ? radical.normalize('NFKC') : SIMPLIFIED.charAt(at + 1)
}

function linesOf(items: Item[]): Item[][] {
  const lines: { y: number; items: Item[] }[] = []
  for (const item of items) {
    const line = lines.find(({ y }) => Math.abs(y - item.y) <= SAME_LINE)
    if (line) line.items.push(item)
    else lines.push({ y: item.y, items: [item] })
  }
  return lines.sort((a, b) => a.y - b.y).map((line) => line.items.sort((a, b) => a.x - b.x))
}

function joinLine(line: Item[]): string {
  const words = line.map(({ text, x }, index) => {
    const before = line[index - 1]
    return before && x - (before.x + before.width) > WORD_GAP ? ` ${text}` : text
  })
  return words.join('')
}
