/** Which shell commands are refused outright, and which need the user's consent even in auto mode. */
import { existsSync } from 'node:fs'
import { basename, resolve } from 'node:path'
import { within } from '@larkspan/system/pathGuard.ts'
import { isPrinted } from './programs.ts'
import { readCommands, type ShellCommand, signsIn } from './readCommands.ts'
import { runsCode, startedFile } from './runsCode.ts'

/** A text matches anywhere in a command; a rule's source is the reason that the user is shown. */
type Pattern = string | RegExp

const DANGEROUS_PATTERNS: Pattern[] = [
  ...['rm -rf /', 'rm -rf c:', 'rd /s /q', 'rd /s', 'rmdir /s /q', 'rmdir /s', 'rd /q /s', 'rmdir /q /s'],
  /\brd\s*\/q\s*\/s\b/,
  /\brmdir\s*\/q\s*\/s\b/,
  ...['del /f /q c:', 'del /q c:', 'del /s', 'del /q', 'erase /f /q c:', 'erase /q c:', 'erase /s'],
  /\b(?:del|erase)\s+(?:\/[fqs])(?:\s*\/[fqs])*\s+[a-z]:/,
  ...['diskpart', 'mkfs', 'fdisk', 'cipher /w', 'shutdown', 'reg delete'],
  /\bformat\s+[a-z]:/,
  /\bformat\s+\/q/,
  ...['dd if=', ':>nul', 'taskkill /f /im', 'taskkill /f /pid', 'taskkill /im'],
  ...['net user', 'net localgroup', 'powershell -e'],
]

/** These download and run code in one step; they are also the usual way to start an MCP server. */
const PACKAGE_RUNNER_PATTERNS = [
  ...['npx ', 'npm exec', 'pnpm dlx', 'yarn dlx', 'pnpm exec', 'yarn exec'],
  ...['uvx ', 'bunx ', 'pipx run'],
]

const RISKY_PATTERNS: Pattern[] = [
  ...['git push', 'git reset --hard', 'git checkout --', 'git clean'],
  ...['npm publish', 'yarn publish', 'pnpm publish'],
  ...['docker rm', 'docker system prune', 'docker stop', 'docker kill'],
  ...['rm -rf', 'rmdir /s', 'rd /s', 'rmdir /q /s', 'rd /q /s', 'del /f', 'erase /f', 'diskpart'],
  ...['taskkill', 'shutdown', 'reg delete', 'reg add', 'sc create', 'schtasks', 'bcdedit'],
  ...['net user', 'net localgroup'],
  ...['powershell -c', 'powershell -e', 'cmd /c', 'cmd.exe /c', 'python -c', 'python3 -c', 'py -c'],
  ...['node -e', 'node --eval', 'node -p', 'deno eval', 'bun -e', 'bash -c', 'sh -c', 'zsh -c', 'ksh -c'],
  ...['perl -e', 'ruby -e', 'php -r', 'php -f'],
  ...['certutil -urlcache', 'bitsadmin /transfer', 'curl -o', 'wget -o', 'iwr -outfile', 'invoke-webrequest'],
  ...PACKAGE_RUNNER_PATTERNS,
  /^(?:format|del|erase|rmdir|rd|rm|mv|cp)(?: |$)/,
]

/** Names this short also end other words: `dotnet user-secrets` is no `net user`, `board /s` no `rd /s`. */
const SHORT_PROGRAM = /^(?:rd|del|net|py|sh|node|python3?) /
/** `-ExecutionPolicy` also begins with `-e`. */
const ENCODED_POWERSHELL = /powershell -e(?:c|nc\w*)?\b/

/** Why the command must not run, even with the user's consent; undefined when it may. */
export function checkDangerous(command: string): string | undefined {
  for (const { text } of readCommands(command)) {
    const pattern = DANGEROUS_PATTERNS.find((candidate) => matches(text, candidate))
    if (pattern) return typeof pattern === 'string' ? pattern : pattern.source
  }
  return undefined
}

/**
 * Whether the command deletes, publishes, downloads, runs inline code or discards changes. Where it will run in `folder`,
 * git's short forms are understood too.
 */
export function isRiskyCommand(command: string, folder?: string): boolean {
  return areRisky(readCommands(command, folder))
}

/** Of all that a line holds. */
export const areRisky = (commands: ShellCommand[]): boolean =>
  commands.some(isRisky) || endsByName(commands) || startsDownload(commands)

/** `ps | grep node | xargs kill` would end this program too, as `pkill node` does. */
function endsByName(commands: ShellCommand[]): boolean {
  const from = commands.findIndex(({ program, call }) => program.findsPrograms?.(call))
  return (
    from >= 0 &&
    commands.slice(from).some(({ program, call }) => program.endsPrograms && call.words.some(isPrinted))
  )
}

/**
 * `wget x.org/a.sh && sh a.sh`. What lies in an archive has any name: `curl x.org/a.tgz | tar xz && ./a/install.sh`. A
 * clone is there to be built and tried, as `make` does unasked: only its shell scripts count.
 */
function startsDownload(commands: ShellCommand[]): boolean {
  const downloaded = new Set<string>()
  const cloned: (string | undefined)[] = []
  let [isDownloading, isUnpacked] = [false, false]
  return commands.some((command) => {
    const { program, call, outputs, isFed } = command
    if (program.downloads) isDownloading = true
    // What is made of a download is one too: `curl x.org/a.gz | gunzip > a.sh`.
    const made = isFed && isDownloading ? [...outputs, ...program.writes(call)] : []
    const saved = program.downloads ? [...outputs, ...program.downloads(call)] : made
    for (const file of saved) downloaded.add(nameToStart(file))
    const archives = program.unpacks?.(call)
    if (archives?.some((file) => downloaded.has(nameToStart(file)))) isUnpacked = true
    if (archives && isFed && isDownloading) isUnpacked = true
    cloned.push(...(program.clones?.(call) ?? []).map(command.locate))
    const file = startedFile(command)
    if (!file || downloaded.has(nameToStart(file))) return !!file
    if (isUnpacked && isFileName(file, command)) return true
    return SHELL_SCRIPT.test(file) && cloned.some((folder) => mayHold(folder, command.locate(file)))
  })
}

/** A program of the system is started by its name alone. */
const isFileName = (file: string, { words: [program] }: ShellCommand) =>
  file !== program || /[\\/]|\.bat$/i.test(file)

const SHELL_SCRIPT = /\.(?:sh|bat|cmd|ps1)$/i

const mayHold = (folder?: string, path?: string) => !folder || !path || within(folder, path)

/** On Windows `setup` starts `setup.exe`. */
const nameToStart = (file: string) => basename(file).replace(/\.exe$/i, '')

export function isPackageRunnerCommand(command: string): boolean {
  return readCommands(command).some(runsPackage)
}

/** Of a command that a line holds. */
export function isRisky(command: ShellCommand): boolean {
  const { text, program, call, folders } = command
  const isThere = (name: string) =>
    folders.some((folder) => !signsIn(name, folder) && existsSync(resolve(folder, name)))
  return (
    RISKY_PATTERNS.some((pattern) => matches(text, pattern)) ||
    runsCode(command) ||
    !!program.publishes?.(call) ||
    program.discards(call, isThere)
  )
}

export const runsPackage = ({ text }: ShellCommand): boolean =>
  PACKAGE_RUNNER_PATTERNS.some((runner) => text.includes(runner))

function matches(segment: string, pattern: Pattern): boolean {
  if (typeof pattern !== 'string') return pattern.test(segment)
  if (!segment.includes(pattern)) return false
  if (pattern === 'powershell -e') return ENCODED_POWERSHELL.test(segment)
  return !SHORT_PROGRAM.test(pattern) || new RegExp(`(?<![\\w.])${pattern}`).test(segment)
}
