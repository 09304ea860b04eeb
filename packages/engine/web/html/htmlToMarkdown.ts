/** The main content of a page as Markdown, with links that lead somewhere without the page. */
import { createConverter, type HtmlElement, parseHtml, selectAll } from './libraries.ts'

const NEVER_TEXT = 'script, style, iframe, svg, canvas, template'
const AROUND_THE_CONTENT = 'nav, header, footer, aside, form, noscript'
/** Converting takes about twice as long as parsing, and the whole page has a time limit. */
const MAX_PARSE_MS = 4000
const HAS_SCHEME = /^[a-z][a-z0-9+.-]*:/i

export function htmlToMarkdown(html: string, baseUrl: string): string {
  const startedAt = performance.now()
  const root = mainContentOf(parseHtml(html))
  if (performance.now() - startedAt > MAX_PARSE_MS) return root.textContent
  makeAbsolute(root, 'a', 'href', baseUrl)
  makeAbsolute(root, 'img', 'src', baseUrl)
  // The rule for tables throws at one without a row.
  for (const table of selectAll(root, 'table')) if (!table.querySelector('tr')) table.remove()
  try {
    return createConverter({ headingStyle: 'atx', codeBlockStyle: 'fenced', bulletListMarker: '-' })
      .addRule('codeWithoutItsTag', {
        filter: (node) => node.nodeName === 'PRE' && node.firstChild?.nodeName !== 'CODE',
        replacement: (_content, pre) => `\n\n\`\`\`\n${pre.textContent.trimEnd()}\n\`\`\`\n\n`,
      })
      .turndown(root)
  } catch {
    return root.textContent // nested too deeply for the converter: the words are still worth having
  }
}

function mainContentOf(page: HtmlElement): HtmlElement {
  // In a thread each post is one.
  const [article, ...others] = selectAll(page, 'article')
  const holdsOthers = article && selectAll(article, 'article').length === others.length
  const whole = holdsOthers ? article : page.querySelector('body')
  const root = page.querySelector('main') ?? whole ?? page
  for (const element of selectAll(root, NEVER_TEXT)) element.remove()
  const half = root.textContent.length / 2
  // Some forums put all posts of a thread into a form, and some manuals their warnings beside the text.
  const isContent = ({ nodeName, textContent }: HtmlElement) =>
    nodeName === 'FORM' ? textContent.length > half : nodeName === 'ASIDE' && root.nodeName !== 'BODY'
  const around = selectAll(root, AROUND_THE_CONTENT).filter((element) => !isContent(element))
  // Some sites put the whole page into what only a browser without scripts would show.
  if (hasTextOutside(root, new Set(around))) for (const element of around) element.remove()
  return root
}

function hasTextOutside(root: HtmlElement, excluded: Set<HtmlElement>): boolean {
  const waiting = [root]
  for (const { firstChild } of waiting) {
    for (let node = firstChild; node; node = node.nextSibling) {
      if (node.nodeName === '#text' && node.textContent.trim()) return true
      if (!excluded.has(node)) waiting.push(node)
    }
  }
  return false
}

function makeAbsolute(root: HtmlElement, tag: string, attribute: string, baseUrl: string): void {
  for (const element of selectAll(root, `${tag}[${attribute}]`)) {
    const address = element.getAttribute(attribute) ?? ''
    if (!HAS_SCHEME.test(address))
      element.setAttribute(attribute, URL.parse(address, baseUrl)?.href ?? address)
  }
}
