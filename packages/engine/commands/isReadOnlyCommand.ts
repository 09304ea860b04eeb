/** The shell commands that only look, and therefore run without asking, even before a plan is approved. */
import { hasWriteRedirect, withoutStreamJoins } from './commandWrites.ts'
import { isCompoundCommand, normalizeCommand } from './splitSegments.ts'

const READONLY_CMD_PREFIXES = [
  ...['ls', 'dir', 'cat', 'type', 'pwd', 'cd', 'echo', 'cls', 'findstr', 'where', 'tree', 'more'],
  ...['git status', 'git diff', 'git log', 'git branch', 'git show', 'git stash list'],
  ...['python -m pip list', 'pip list', 'pip show', 'npm ls', 'npm view', 'pnpm ls', 'yarn list'],
]
/** Harmless only as they stand: `python -v tool.py` runs the script, `git remote -v add` adds a remote. */
const READONLY_WHOLE_COMMANDS = ['node -v', 'python -v', 'python --version', 'git remote -v']

const WRITE_CMD_RE = /^(?:echo|type|cat)\b.*>| --output|^tree(?: .*)? -[a-z]*o/
const SENSITIVE_PATH_RE = /\.(?:ssh|aws|gnupg)[\\/]|id_(?:rsa|ed25519|dsa|ecdsa)|\.pem\b|credentials|\.env\b/i

/** After one of these, further words are patterns or commits; without one, a word names a new branch. */
const BRANCH_FILTER = /^(?:-l|--list|--(?:no-)?(?:contains|merged)|--points-at)(?:=|$)/
const BRANCH_DISPLAY =
  /^(?:-[arvi]+|--(?:all|remotes|verbose|show-current|ignore-case|sort|format|(?:no-)?(?:color|column|abbrev)))(?:=|$)/

/** Whether the command is a single, known query that touches no credentials. */
export function isReadOnlyCommand(command: string): boolean {
  const single = withoutStreamJoins(command)
  if (isCompoundCommand(single) || hasWriteRedirect(command) || SENSITIVE_PATH_RE.test(command)) return false
  // The shell removes quotes before the program sees an option.
  if (WRITE_CMD_RE.test(normalizeCommand(command).replace(/["']/g, ''))) return false

  const normal = normalizeCommand(single)
  if (normal.startsWith('git branch ')) return listsBranches(normal.split(' ').slice(2))
  return (
    READONLY_WHOLE_COMMANDS.includes(normal) ||
    READONLY_CMD_PREFIXES.some((prefix) => `${normal} `.startsWith(`${prefix} `))
  )
}

function listsBranches(words: string[]): boolean {
  const takesNames = words.some((word) => BRANCH_FILTER.test(word))
  return words.every(
    (word) => BRANCH_FILTER.test(word) || BRANCH_DISPLAY.test(word) || (takesNames && !/^["']*-/.test(word)),
  )
}
