/** Markdown as compact HTML for narrow panels. The input is escaped before any tag is added: none of its HTML gets through. */
import { escapeHtml } from './escapeHtml.ts'
import { type CodeRecord, renderCodeBlock } from './renderCodeBlock.ts'

/** Stands in for a piece of code while the rest is rewritten; the input itself is cleared of NUL. */
const PLACEHOLDER = /\0(?:BLOCK|WORD)(\d+)\0/g
/** Tried only from a line's first bar: from every bar, a long line of them would take seconds. */
const TABLE = /(\|(?<=(?:^|\n)[^|\n]*\|).*)\n(\|[|:\- ]+)(?:\n|$)((?:\|.*(?:\n|$))*)/g
const BREAK_AFTER_BLOCK = /(<\/(?:li|h[3-6]|blockquote|div)>|<hr\/>|\0BLOCK\d+\0)\s*<br\/>/g
const SAFE_TARGET = /^(https?:|mailto:|\/)[^<\0]*$/i

/** `light` leaves code uncoloured, for texts that are still growing. Each step works on what the one before left. */
export function markdownToHtml(text: string, light = false): string {
  const codes: CodeRecord[] = []
  const setAside = (code: CodeRecord) => `\0${code.inline ? 'WORD' : 'BLOCK'}${codes.push(code) - 1}\0`
  const prose = text
    .replaceAll('\0', '')
    .replaceAll('\r\n', '\n')
    .replace(/```([^\s`]*)\n([\s\S]*?)```/g, (_, lang, code) =>
      setAside({ inline: false, lang: lang.toLowerCase(), code }),
    )
    .replace(/`([^`\0]+)`/g, (_, code) => setAside({ inline: true, lang: '', code }))

  return escapeHtml(prose)
    .replace(TABLE, (_, header, separator, rows) => renderTable(header, separator, rows))
    .replace(/^(?:---|\*\*\*|___)[ \t]*$/gm, '<hr/>')
    .replace(/^(#{1,4}) (.*)/gm, (_, marks, title) => `<h${marks.length + 2}>${title}</h${marks.length + 2}>`)
    .replace(/\*\*\*(\S.*?)\*\*\*/g, '<strong><em>$1</em></strong>')
    .replace(/\*\*(\S.*?)\*\*/g, '<strong>$1</strong>')
    .replace(/\*(\S.*?)\*/g, '<em>$1</em>')
    .replace(/~~(.+?)~~/g, '<del>$1</del>')
    .replace(/\[([^[\]\n]+)\]\(([^\s)]{1,2048})\)/g, (_, label, target) => renderLink(label, target))
    .replace(/^&gt; ?(.*)/gm, '<blockquote>$1</blockquote>')
    .replace(/^[-*] (.*)/gm, '<li>$1</li>')
    .replace(/^(\d{1,9})\. (.*)/gm, '<li value="$1">$2</li>')
    .replace(/\n+/g, '<br/>')
    .replace(BREAK_AFTER_BLOCK, '$1')
    .replace(PLACEHOLDER, (_, index) => renderCodeBlock(codes[index]!, light))
}

function renderLink(label: string, target: string): string {
  return `<a href="${SAFE_TARGET.test(target) ? target : '#'}" target="_blank" rel="noopener noreferrer">${label}</a>`
}

function renderTable(header: string, separator: string, rows: string): string {
  const alignments = cellsOf(separator).map((cell) => {
    if (!cell.endsWith(':')) return 'left'
    return cell.startsWith(':') ? 'center' : 'right'
  })
  const renderRow = (line: string, tag: 'th' | 'td') => {
    const cells = cellsOf(line).map(
      (cell, column) => `<${tag} style="text-align:${alignments[column] ?? 'left'}">${cell}</${tag}>`,
    )
    return `<tr>${cells.join('')}</tr>`
  }
  const body = rows.split('\n').flatMap((line) => (line ? renderRow(line, 'td') : []))
  // The line end lets a heading or a list that follows at once begin its own line.
  return `<div class="md-table"><table>${renderRow(header, 'th')}${body.join('')}</table></div>\n`
}

const cellsOf = (line: string): string[] =>
  line
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|')
    .map((cell) => cell.trim())
