/** Reading a command line as its shell would, as far as the classifiers need it. */

// Each finds, in this order: an escaped character, a quoted text, a quote left open, a run of separators.
const POSIX_SYNTAX = /(\\[\s\S])|("(?:\\[\s\S]|[^"\\])*"|'[^']*')|(["']).*|[&|;\n]+/g
const WINDOWS_SYNTAX = /(\^[\s\S])|("[^"\n]*")|(").*|[&|;\n]+/g

/** The single commands of a chain, with quoted text left out: `echo "rm -rf /"` deletes nothing. */
export function splitSegments(command: string): string[] {
  const syntax = process.platform === 'win32' ? WINDOWS_SYNTAX : POSIX_SYNTAX
  const lines = command.replace(syntax, (_match, escaped?: string, quoted?: string, openQuote?: string) => {
    if (escaped) return escaped.endsWith('\n') ? '' : escaped
    if (quoted) return quoted.charAt(0).repeat(2)
    return openQuote ?? '\n'
  })
  return lines
    .split('\n')
    .map((segment) => segment.trim())
    .filter(Boolean)
}

/** The form in which commands are compared: lower case, single blanks. */
export function normalizeCommand(command: string): string {
  return command.trim().toLowerCase().replace(/\s+/g, ' ')
}

/** Whether the line may hold more than one command: a chain, a substitution or a second line. */
export function isCompoundCommand(command: string): boolean {
  return /[&|;`\r\n]|[$<]\(/.test(command)
}
