/** The name under which the user allows or refuses a whole family of shell commands. */
import { withoutStreamJoins } from './commandWrites.ts'
import { isCompoundCommand } from './isCompoundCommand.ts'
import { readCommands } from './readCommands.ts'
import { scanCommandLine } from './scanCommandLine.ts'

/** How many words name the action of these programs. */
const ARITY = new Map(Object.entries({ git: 2, npm: 3, pnpm: 3, yarn: 3, docker: 2, npx: 2 }))

/** They only answer a question that nobody would see: `npx -y vitest` runs what `npx vitest` does. */
const ANSWERS = /^(npx|npm exec|npm x|bunx)(?: (?:-y|--yes|--)(?= |$))+/
/** Any other may hide which package it is: `npx --package=x vitest`. */
const PACKAGE_WITH_OPTIONS = /^(?:npx|bunx|bun x|uvx|pipx run|p?npm (?:exec|x|dlx)|yarn (?:exec|dlx)) -/

/**
 * `git push` for `git push origin main`. What stands before the program or its action belongs to it, since that decides
 * what runs: `timeout 9 make`, `git -C app add`. A chain is its own prefix: it is only ever allowed exactly as it is.
 */
export function getTerminalPrefix(command: string): string {
  const single = withoutStreamJoins(command).trim()
  if (isCompoundCommand(single)) return command.trim()
  const words = scanCommandLine(single).flatMap((token) => (token.kind === 'word' ? [token.text] : []))
  const started = readCommands(single).at(-1)?.words ?? []
  const given = started.slice(ARITY.get(started[0]!) ?? 1)
  // Those of a program that stands in a text, as in `watch "make test"`, are no words of the line.
  const isAtEnd = given.every((word, at) => word === words.at(at - given.length))
  const prefix = isAtEnd ? words.slice(0, words.length - given.length).join(' ') : ''
  const family = prefix.replace(ANSWERS, '$1')
  return family && !PACKAGE_WITH_OPTIONS.test(family) ? family : single
}
