/** Whether the line may hold more than one command: a chain, a substitution or a second line. */
export function isCompoundCommand(command: string): boolean {
  return /[&|;`\r\n]|[$<]\(/.test(command)
}
