/** The name under which the user allows or refuses a whole family of shell commands. */
import { isCompoundCommand } from './isCompoundCommand.ts'

/** How many words name the action of these programs. */
const ARITY = new Map(Object.entries({ git: 2, npm: 3, pnpm: 3, yarn: 3, docker: 2, npx: 2 }))

/** `git push` for `git push origin main`. A chain is its own prefix: it is only ever allowed exactly as it is. */
export function getTerminalPrefix(command: string): string {
  const trimmed = command.trim()
  if (isCompoundCommand(trimmed)) return trimmed
  const words = trimmed.split(/\s+/)
  return words.slice(0, ARITY.get(words[0]!) ?? 1).join(' ')
}
