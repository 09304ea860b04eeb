/** Reading a command line as its shell would, as far as the classifiers need it. */

const POSIX_SYNTAX = anyOf(
  /(?<escaped>\\[\s\S])/,
  /(?<quoted>"(?:\\[\s\S]|[^"\\])*"|'[^']*')/,
  /(?<openQuote>["']).*/,
  /(?<=^|[\s;&|(])#(?<aside>.*)/,
  /<<-?[ \t]*["']?(?<end>\w+)\b["']?(?<document>.*\n[\s\S]*?)^\t*\k<end>$/,
  /[&|;\n]+/,
)
const WINDOWS_SYNTAX = anyOf(/(?<escaped>\^[\s\S])/, /(?<quoted>"[^"\n]*")/, /(?<openQuote>").*/, /[&|;\n]+/)

/** Only its first line: what follows is usually a commit message, given as a here-document. */
const SUBSTITUTION = /\\.|\$\(([^)\n]*)|`([^`\n]*)`/g

/** Keywords, variables, and programs that only start the next word; then the usual ways to spell out a program. */
const BEFORE_PROGRAM =
  /^(?:(?:[{!]|if|then|elif|else|while|until|do|sudo|env|exec|command|nohup|nice|time|timeout(?:\s+-\S+)*\s+\d\S*|xargs(?:\s+-\S+)*|\w+=\S*)\s+)*(?:\\|(?:\/usr)?\/bin\/)?/i

/** The single commands of a chain, with quoted text left out: `echo "rm -rf /"` deletes nothing. */
export function splitSegments(command: string): string[] {
  return toLines(command)
    .split('\n')
    .map((segment) => segment.trim())
    .filter(Boolean)
}

/** A segment and the commands in its brackets, each from its program on: `do (rm x)` runs `rm x`. */
export function commandsIn(segment: string): string[] {
  return [...new Set([segment, ...segment.split(/[()`]/)])].map((part) =>
    part.trim().replace(BEFORE_PROGRAM, ''),
  )
}

/** The form in which commands are compared: lower case, single blanks. */
export function normalizeCommand(command: string): string {
  return command.trim().toLowerCase().replace(/\s+/g, ' ')
}

/** Whether the line may hold more than one command: a chain, a substitution or a second line. */
export function isCompoundCommand(command: string): boolean {
  return /[&|;`\r\n]|[$<]\(/.test(command)
}

function toLines(command: string): string {
  const isPosix = process.platform !== 'win32'
  return command.replace(isPosix ? POSIX_SYNTAX : WINDOWS_SYNTAX, (...match) => {
    const { escaped, quoted, openQuote, aside, document }: Partial<Record<string, string>> = match.at(-1)
    if (escaped) return escaped.endsWith('\n') ? '' : escaped
    if (quoted) return quoted.charAt(0).repeat(2) + (isPosix ? substitutionsIn(quoted) : '')
    // Read by themselves, or the apostrophe of a comment or a here-document would hide the lines after it.
    // Neither nests, and C++ in a document is full of `<<`.
    if (aside !== undefined) return `#${toLines(aside.replaceAll('#', ''))}`
    return document ? toLines(document.replaceAll('<<', ' ')) : (openQuote ?? '\n')
  })
}

/** Double quotes do not keep these from running. */
function substitutionsIn(quoted: string): string {
  if (quoted.startsWith("'")) return ''
  const commands = [...quoted.matchAll(SUBSTITUTION)].flatMap(
    ([, inBrackets, inTicks]) => inBrackets ?? inTicks ?? [],
  )
  return commands.map((command) => `(${toLines(command)})`).join('')
}

function anyOf(...alternatives: RegExp[]): RegExp {
  return new RegExp(alternatives.map(({ source }) => source).join('|'), 'gm')
}
