/** Which shell commands are refused outright, and which need the user's consent even in auto mode. */
import { discardsWork } from './discardsWork.ts'
import { commandsIn, normalizeCommand, splitSegments } from './splitSegments.ts'

/** A text matches anywhere in a segment; a rule's source is the reason that the user is shown. */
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
  /^(?:format|del|erase|rmdir|rd|rm|mv|cp|unlink|shred|truncate)(?: |$)/,
  /^find .*-(?:delete|(?:exec|ok)(?:dir)? (?:\S*\/)?(?:rm|mv|unlink|shred))\b/,
  /(?:^|[ \\/])cmd(?:\.exe)? (?:.* )?\/c\b/,
]

const DOWNLOAD_THEN_RUN =
  /(?:curl|wget|iwr|invoke-webrequest|powershell)[^|&;]{0,80}\| ?(?:bash|sh|zsh|iex|invoke-expression|cmd|powershell)/

/** Options of git itself, which stand before what it is to do. */
const GIT_OPTIONS = /^git(?:\s+-c\s+\S+|\s+--\S+)+/i

/** Names this short also end other words: `dotnet user-secrets` is no `net user`, `board /s` no `rd /s`. */
const SHORT_PROGRAM = /^(?:rd|del|net|py|sh|node|python3?) /
/** `-ExecutionPolicy` also begins with `-e`. */
const ENCODED_POWERSHELL = /powershell -e(?:c|nc\w*)?\b/

const INTERPRETERS = [
  { name: /^(?:powershell|pwsh)$/, codeFlag: /^-(?:c|command|e|ec|enc\w*)\b/ },
  { name: /^(?:python(?:3(?:\.\d+)?)?|py(?:\d+(?:\.\d+)?)?)$/, codeFlag: /^-c\b/, moduleFlag: '-m' },
  { name: /^node(?:js)?$/, codeFlag: /^-(?:e|p|eval|print)\b/ },
  { name: /^(?:ba|z|k)?sh$/, codeFlag: /^-[a-z]*c\b/ },
  { name: /^(?:perl|ruby|php)$/, codeFlag: /^-[erf]\b/ },
]
const SCRIPT_NAME = /^[^-].*\.[a-z]\w*$/
/** The file after one of these is loaded first; it is not the script. */
const PRELOAD_FLAGS = new Set(['-r', '--require', '--import', '--loader', '--env-file', '--rcfile'])

/** Why the command must not run, even with the user's consent; undefined when it may. */
export function checkDangerous(command: string): string | undefined {
  for (const segment of normalSegments(command)) {
    const pattern = DANGEROUS_PATTERNS.find((candidate) => matches(segment, candidate))
    if (pattern) return typeof pattern === 'string' ? pattern : pattern.source
  }
  return undefined
}

/**
 * Whether the command deletes, publishes, downloads, runs inline code or discards changes. Where it will run in `folder`,
 * git's short forms are understood too.
 */
export function isRiskyCommand(command: string, folder?: string): boolean {
  if (DOWNLOAD_THEN_RUN.test(normalizeCommand(command))) return true
  const commands = splitSegments(command).flatMap((segment) => [
    segment,
    ...commandsIn(segment).map((inner) => inner.replace(GIT_OPTIONS, 'git')),
  ])
  return commands.some((single) => {
    const normal = normalizeCommand(single)
    const isKnown = RISKY_PATTERNS.some((pattern) => matches(normal, pattern))
    return isKnown || runsInlineCode(normal) || discardsWork(single, folder)
  })
}

export function isPackageRunnerCommand(command: string): boolean {
  return normalSegments(command).some((segment) =>
    PACKAGE_RUNNER_PATTERNS.some((runner) => segment.includes(runner)),
  )
}

function normalSegments(command: string): string[] {
  return splitSegments(command).map(normalizeCommand)
}

function matches(segment: string, pattern: Pattern): boolean {
  if (typeof pattern !== 'string') return pattern.test(segment)
  if (!segment.includes(pattern)) return false
  if (pattern === 'powershell -e') return ENCODED_POWERSHELL.test(segment)
  return !SHORT_PROGRAM.test(pattern) || new RegExp(`(?<![\\w.])${pattern}`).test(segment)
}

/** Flags after a script's or a module's name are the script's own: `node server.js -p 3000` runs no inline code. */
function runsInlineCode(segment: string): boolean {
  const takingFlags = new Set<(typeof INTERPRETERS)[number]>()
  let previous = ''
  for (const word of segment.split(' ')) {
    for (const interpreter of takingFlags) {
      if (interpreter.codeFlag.test(word)) return true
      if (word === interpreter.moduleFlag || (SCRIPT_NAME.test(word) && !PRELOAD_FLAGS.has(previous)))
        takingFlags.delete(interpreter)
    }
    const program = word.replace(/^.*[\\/]|\.exe$/g, '')
    const named = INTERPRETERS.find(({ name }) => name.test(program))
    if (named) takingFlags.add(named)
    previous = word
  }
  return false
}
