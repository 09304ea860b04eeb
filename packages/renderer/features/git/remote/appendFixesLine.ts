/** A pull request's text with the line that closes an issue, on a line of its own. */
export function appendFixesLine(text: string, issue: number | string): string {
  const lineBreak = text === '' || text.endsWith('\n') ? '' : '\n'
  return `${text}${lineBreak}Fixes #${issue}\n`
}
