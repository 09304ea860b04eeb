/** Code inside Markdown: a word in a line, a coloured block with a copy button, or a diagram to be drawn later. */

import { t } from '../i18n/text.ts'
import { escapeHtml } from './escapeHtml.ts'
import { highlight } from './highlight.ts'

export interface CodeRecord {
  inline: boolean
  /** The fence's language word in lower case, or empty. */
  lang: string
  code: string
}

/** `light` leaves the colours out, for texts that are still growing. */
export function renderCodeBlock({ inline, lang, code }: CodeRecord, light: boolean): string {
  if (inline) return `<code>${escapeHtml(code)}</code>`
  if (lang === 'mermaid') return `<div class="ai-mermaid" data-lang="mermaid">${escapeHtml(code)}</div>`
  return (
    '<div class="code-block"><div class="code-block__head">' +
    `<span class="code-block__lang">${escapeHtml(lang || 'code')}</span>` +
    `<button type="button" class="copy-btn">${t('ai.markdown.copy')}</button></div>` +
    `<pre class="code-block__pre" tabindex="0"><code class="hljs">${light ? escapeHtml(code) : highlight(code, lang)}</code></pre></div>`
  )
}
