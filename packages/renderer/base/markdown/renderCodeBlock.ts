/** Code inside Markdown: a word in a line, a coloured block with a copy button, or a diagram to be drawn later. */
import hljs from 'highlight.js/lib/common'
import { t } from '../i18n/text.ts'
import { escapeHtml } from './escapeHtml.ts'

export interface CodeRecord {
  inline: boolean
  /** The fence's language word in lower case, or empty. */
  lang: string
  code: string
}

/** Guessing tries every language, so it looks only at the beginning: all of a long block takes a quarter second. */
const GUESS_FROM_CHARACTERS = 2000

/** `light` leaves the colours out, for texts that are still growing. */
export function renderCodeBlock({ inline, lang, code }: CodeRecord, light: boolean): string {
  if (inline) return `<code>${escapeHtml(code)}</code>`
  if (lang === 'mermaid') return `<div class="ai-mermaid" data-lang="mermaid">${escapeHtml(code)}</div>`
  return (
    '<div class="code-block"><div class="code-block__head">' +
    `<span class="code-block__lang">${escapeHtml(lang || 'code')}</span>` +
    `<button type="button" class="copy-btn">${t('ai.markdown.copy')}</button></div>` +
    `<pre class="code-block__pre"><code class="hljs">${light ? escapeHtml(code) : highlight(code, lang)}</code></pre></div>`
  )
}

function highlight(code: string, lang: string): string {
  const named = lang === 'arduino' ? 'cpp' : lang
  const language = hljs.getLanguage(named)
    ? named
    : hljs.highlightAuto(code.slice(0, GUESS_FROM_CHARACTERS)).language
  return language ? hljs.highlight(code, { language, ignoreIllegals: true }).value : escapeHtml(code)
}
