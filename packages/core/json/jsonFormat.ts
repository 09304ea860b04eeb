/** Writing a JSON file back in the form in which it was found. */

export interface JsonFormat {
  bom: boolean
  eol: '\n' | '\r\n'
  /** Blanks; a file with tabs, or on one line, gets two. */
  indent: number
}

const BOM = '\uFEFF'
const MAX_INDENT = 8

export function detectJsonFormat(text: string): JsonFormat {
  const firstIndent = /\n([ \t]+)"/.exec(text)?.[1] ?? '\t'
  return {
    bom: text.startsWith(BOM),
    eol: text.includes('\r\n') ? '\r\n' : '\n',
    indent: firstIndent.includes('\t') ? 2 : Math.min(firstIndent.length, MAX_INDENT),
  }
}

export const formatJsonLike = (value: unknown, { bom, eol, indent }: JsonFormat): string =>
  (bom ? BOM : '') + `${JSON.stringify(value, null, indent)}\n`.replaceAll('\n', eol)

/** The form in which two versions of a file are compared. */
export const normalizeDiskText = (text: string): string =>
  text.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
