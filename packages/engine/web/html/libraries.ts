/** The parser and the converter. Their own types need a browser's, so what is used of them is described here. */
import { createRequire } from 'node:module'

export interface HtmlElement {
  nodeName: string
  textContent: string
  innerHTML: string
  firstChild: HtmlElement | null
  nextSibling: HtmlElement | null
  getAttribute(name: string): string | null
  setAttribute(name: string, value: string): void
  closest(selector: string): HtmlElement | null
  querySelector(selector: string): HtmlElement | null | undefined
  querySelectorAll(selector: string): ArrayLike<HtmlElement>
  remove(): void
}

interface Converter {
  use(plugin: unknown): Converter
  addRule(
    name: string,
    rule: { filter(node: HtmlElement): boolean; replacement(content: string, node: HtmlElement): string },
  ): Converter
  turndown(root: HtmlElement): string
}

const require = createRequire(import.meta.url)

export const parseHtml = (html: string): HtmlElement =>
  require('@mixmark-io/domino').createDocument(html, true).documentElement

export const selectAll = (root: HtmlElement, selector: string): HtmlElement[] =>
  Array.from(root.querySelectorAll(selector))

/** With tables, without which a table of pins would be a list of loose words. */
export function createConverter(options: Record<string, string>): Converter {
  const converter: Converter = new (require('turndown'))(options)
  return converter.use(require('turndown-plugin-gfm').gfm)
}
