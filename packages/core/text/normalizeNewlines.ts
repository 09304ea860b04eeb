/** The text with LF for every CR LF and every lone CR. */
export const normalizeNewlines = (text: string): string => text.replace(/\r\n?/g, '\n')
