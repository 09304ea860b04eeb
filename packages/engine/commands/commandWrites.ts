/** What a shell command writes, and the paths that the agent may not change without asking. */
import { isInstructionFile } from '../prompt/instructionFiles.ts'
import { readCommands, type ShellCommand } from './readCommands.ts'

const PROTECTED_PATH_RE =
  /(?:^|\/)(?:\.(?:git|claude|cursor)(?:\/|$)|(?:\.env(?:\.[\w.-]+)?|\.npmrc|\.yarnrc|package-lock\.json|yarn\.lock|pnpm-lock\.yaml|\.gitignore|\.bashrc|\.zshrc|\.profile|settings\.json)$)/i

const WRITE_VERBS = new Set([
  ...['del', 'erase', 'rd', 'rmdir', 'rm', 'mv', 'move', 'copy', 'cp', 'ren', 'rename'],
  ...['attrib', 'icacls', 'takeown', 'setx', 'tee', 'mklink', 'xcopy', 'robocopy', 'truncate'],
])
const CREATE_VERBS = new Set(['mkdir', 'md', 'touch'])

const NULL_REDIRECT = /\d?>>?\s*(?:nul|\/dev\/null)(?![^\s&|;)])/gi

/** Version control, secrets, lock files and the instructions of agents. */
export function isProtectedPath(path: string): boolean {
  const inSlashes = path.replaceAll('\\', '/')
  return PROTECTED_PATH_RE.test(inSlashes) || isInstructionFile(inSlashes)
}

/** The command without `2>&1` and its like, which neither write a file nor chain commands. */
export function withoutStreamJoins(command: string): string {
  return command.replace(/\d?>&\d(?![^\s&|;)<>])/g, '')
}

/** Whether output goes to a file. Quotes are not looked at, so in doubt the answer is yes. */
export function hasWriteRedirect(command: string): boolean {
  return withoutStreamJoins(command).replace(NULL_REDIRECT, '').includes('>')
}

export function hasWriteRedirectOrVerb(command: string): boolean {
  if (hasWriteRedirect(command)) return true
  return readCommands(command).some((each) => WRITE_VERBS.has(verbOf(each)) || CREATE_VERBS.has(verbOf(each)))
}

/** The first protected path that the command plainly writes, as it is written there. Reading one never counts. */
export function writesProtectedPathInCommand(command: string): string | undefined {
  return readCommands(command)
    .flatMap((each) => [...each.outputs, ...(WRITE_VERBS.has(verbOf(each)) ? operandsOf(each) : [])])
    .find(isProtectedPath)
}

export function withoutQuotes(text: string): string {
  return text.replace(/["']/g, '')
}

const verbOf = ({ words: [program = ''] }: ShellCommand) => program.toLowerCase()
const operandsOf = ({ words }: ShellCommand) => words.slice(1).filter((word) => !word.startsWith('-'))
