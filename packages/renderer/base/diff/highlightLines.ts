import { inTrueOrder } from '../kit/inTrueOrder.ts'
import { highlight } from '../markdown/highlight.ts'

/** The coloured markup of each line. Every line closes what it opens, so a comment keeps its colour across lines. */
export function highlightLines(text: string, language = ''): string[] {
  return text === '' ? [] : splitHighlightedLines(highlight(inTrueOrder(text), language))
}

function splitHighlightedLines(html: string): string[] {
  const open: string[] = []
  return html.split('\n').map((line) => {
    const reopened = open.join('')
    for (const [tag] of line.matchAll(/<\/?span[^>]*>/g)) {
      if (tag.startsWith('</')) open.pop()
      else open.push(tag)
    }
    return reopened + line + '</span>'.repeat(open.length)
  })
}
