/** Whether a command shows what the user has not meant for a model: keys, passwords, and what programs keep in hidden files. */
import { homedir } from 'node:os'
import { join, matchesGlob, parse, relative, sep } from 'node:path'
import { listNames } from '@larkspan/system/lookAround.ts'
import { realLocation, within } from '@larkspan/system/pathGuard.ts'
import { isManagedOutputPath } from '../results/toolOutput.ts'
import { withoutQuotes } from './commandWrites.ts'
import { Effort } from './Effort.ts'
import { readCommands, type ShellCommand } from './readCommands.ts'

const SENSITIVE_PATH =
  /\.(?:ssh|aws|gnupg)[\\/]|id_(?:rsa|ed25519|dsa|ecdsa)|\.pem\b|credentials|(?<!\b(?:process|import\.meta)\\?)\.(?:env|npmrc|netrc|bash_history)\b|\.config[\\/](?:(?!\.config[\\/])\S)*(?:\bgh[\\/]|[*?[{])|\/environ\b/i
/** `$PWD` is none. */
const SECRET_VARIABLE = /[$%]\w*(?:key|token|secret|passw|credential|_(?:pass|pat|pwd)\b)/i
/** Such a name can turn out to be one of those: `~/.s?h`, `.en*`, `{.aws,x}`, `.e$1nv`. */
const UNCLEAR_HIDDEN_NAME = /(?:^|[\s/{,])\.[^\s/]*[*?[{},]/
const HIDDEN_NAME_OF_PARTS = /(?:^|[\s/{,])\.(?:(?![{,]\.)[^\s/])*\$[^\s/]/

const RUNS_UNASKED = /^(?:cat|type|more|findstr)$/i
/** Paths that cannot be followed without the shell. */
const KNOWN_ONLY_TO_SHELL = /\$|^~[^/]|\{[^{\n]*\/|[*?[][^*?[\n]*\/\.\.|self\/cwd/
/** What stands for so many names that comparing it with one could take hours: `{a,b}{a,b}{a,b}…`, `[[[[…`, `{1..999999}`. */
const TOO_VARIED = /(?:[*{,(|[][^*{,(|[]*){7}|\.\..*\.\.|\d{4}\.\.|\.\.-?\d{4}/
/** `*.{c,cpp,h}`: however many endings it names, a name is quickly compared with them. */
const ONE_LIST = /^[^*{,(|[]*(?:\*[^*{,(|[]*)?\{(?:\.?[\w,-]){1,99}\}$/
/** As long as a line of `cmd`. */
const MAX_PATTERN_LENGTH = 8192
const MAX_FOUND = 1000
/** In names to compare with a pattern. */
const MAX_EFFORT = 20_000
/** To look a file up, and to compare a name with `{1..99}`. */
export const FILE_EFFORT = 5
const SERIES_EFFORT = 30

const HOME = /^(?:\/root|\/(?:home|Users)\/[^/]+|(?:\/mnt\/[a-z]|[a-z]:)[\\/]Users[\\/][^\\/]+)(?:[\\/]|$)/i
/** The hidden folders of a home hold programs' settings, and many of those a password. */
const HIDDEN = /^(?:\.[^\\/]+|AppData|Library)(?=[\\/]|$)/i
/** In these lie cores, libraries and headers, which the agent looks up all the time. */
const TOOLCHAIN =
  /^(?:\.(?:arduino15|arduinoIDE|platformio(?![\\/]appstate)|espressif|rustup|pico-sdk|cargo[\\/]registry|local[\\/]lib)|AppData[\\/]Local[\\/]Arduino15|Library[\\/]Arduino15)(?:[\\/]|$)/i

/** Where the command will run in `folder`, links are followed too. */
export function showsSecrets(command: string, folder = '/'): boolean {
  // The shell removes quotes and escapes before the program sees a word.
  const received = withoutQuotes(command.replace(/\\["']/g, '_')).replace(/[\\^]/g, '')
  if ([command, received].some((form) => SENSITIVE_PATH.test(form) || SECRET_VARIABLE.test(form))) return true
  if (HIDDEN_NAME_OF_PARTS.test(received)) return true

  const home = realLocation(homedir())
  const project = realLocation(folder)
  const effort = new Effort(MAX_EFFORT)
  const harmless = new Set<string>()
  const isHarmless = (file: string) => {
    if (harmless.has(file)) return true
    if (!effort.spend(FILE_EFFORT)) return false
    const location = realLocation(file)
    // Who reads all of a home reads its hidden files too.
    if ((file !== folder && within(location, home)) || isSecret(location, project)) return false
    harmless.add(file)
    return true
  }
  // A stranger's folder may bring along a link to a secret, under an innocent name.
  return readCommands(command, folder).some((each) => !filesPrintedBy(each, effort)?.every(isHarmless))
}

/** Nothing when only the shell can tell. */
function filesPrintedBy(
  { words: [program = '', ...given], program: { printsNone }, patterns, inputs, locate }: ShellCommand,
  effort: Effort,
): string[] | undefined {
  if (printsNone) return []
  const unclear = new Set([...patterns, ...inputs])
  if ([...unclear].some((word) => UNCLEAR_HIDDEN_NAME.test(word))) return undefined
  const files: string[] = []
  for (const word of [...given, ...inputs]) {
    const path = locate(word)
    if (!path || !effort.spend(1)) return undefined
    const found = unclear.has(word) ? filesLike(path, effort) : []
    if (found.length > MAX_FOUND || effort.isSpent) return undefined
    if (RUNS_UNASKED.test(program) && [word, ...found].some((name) => KNOWN_ONLY_TO_SHELL.test(name)))
      return undefined
    files.push(path, ...found)
  }
  return files
}

/** The files that a pattern finds. `cmd` finds some by names that nobody has given them, so there all count. */
export function filesLike(path: string, effort: Effort): string[] {
  if (path.length > MAX_PATTERN_LENGTH) effort.spend(Infinity)
  const { root } = parse(path)
  const parts = path.slice(root.length).split(sep)
  return parts.reduce(
    (found, part) => {
      if (found.length > MAX_FOUND || !effort.spend(found.length)) return found
      if (!/[*?[{]/.test(part)) return found.map((folder) => join(folder, part))
      const steps = part.includes('..') ? SERIES_EFFORT : 1
      const isQuick = ONE_LIST.test(part) || !TOO_VARIED.test(part)
      const isClear = process.platform !== 'win32' && !/[$\\]/.test(part) && isQuick
      return found.flatMap((folder) => {
        const names = effort.isSpent ? [] : listNames(folder)
        effort.spend(steps * names.length)
        return names
          .filter((name) => !isClear || name === part || matchesGlob(name, part))
          .map((name) => join(folder, name))
      })
    },
    [root],
  )
}

function isSecret(file: string, folder: string): boolean {
  if (SENSITIVE_PATH.test(relative(folder, file))) return true
  const [hidden] = HIDDEN.exec(belowHome(file)) ?? []
  if (!hidden || TOOLCHAIN.test(belowHome(file)) || isManagedOutputPath(file)) return false
  // Somebody may keep their projects in such a folder.
  return HIDDEN.exec(belowHome(folder))?.[0] !== hidden
}

const belowHome = (path: string): string =>
  within(homedir(), path) ? relative(homedir(), path) : HOME.test(path) ? path.replace(HOME, '') : ''
