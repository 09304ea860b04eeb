/** Whether a command shows what the user has not meant for a model: keys, passwords, and what programs keep in hidden files. */
import { homedir } from 'node:os'
import { join, matchesGlob, parse, relative, sep } from 'node:path'
import { listFolder } from '@larkspan/system/lookAround.ts'
import { realLocation, within } from '@larkspan/system/pathGuard.ts'
import { isManagedOutputPath } from '../results/toolOutput.ts'
import { withoutQuotes } from './commandWrites.ts'
import { readCommands, type ShellCommand } from './readCommands.ts'

const SENSITIVE_PATH =
  /\.(?:ssh|aws|gnupg)[\\/]|id_(?:rsa|ed25519|dsa|ecdsa)|\.pem\b|credentials|(?<!\b(?:process|import\.meta)\\?)\.(?:env|npmrc|netrc|bash_history)\b|\.config[\\/]\S*(?:\bgh[\\/]|[*?[{])|\/environ\b/i
/** `$PWD` is none. */
const SECRET_VARIABLE = /[$%]\w*(?:key|token|secret|passw|credential|_(?:pass|pat|pwd)\b)/i
/** Such a name can turn out to be one of those: `~/.s?h`, `.en*`, `{.aws,x}`, `.e$1nv`. */
const UNCLEAR_HIDDEN_NAME = /(?:^|[\s/{,])\.[^\s/]*[*?[{},]/
const HIDDEN_NAME_OF_PARTS = /(?:^|[\s/{,])\.[^\s/]*\$[^\s/]/

const TELLS_ONLY_NAMES = /^(?:ls|dir|cd|tree|where|which|echo|find|stat)$/i
const RUNS_UNASKED = /^(?:cat|type|more|findstr)$/i
/** Paths that cannot be followed without the shell. */
const KNOWN_ONLY_TO_SHELL = /\$|^~[^/]|\{.*\/|[*?[].*\/\.\.|self\/cwd/
const MAX_FOUND = 1000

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
  return (
    HIDDEN_NAME_OF_PARTS.test(received) ||
    readCommands(command, folder).some((each) => printsSecret(each, folder))
  )
}

/** A stranger's folder may bring along a link to a secret, under an innocent name. */
function printsSecret(
  { words: [program = '', ...given], patterns, inputs, locate }: ShellCommand,
  folder: string,
): boolean {
  if (TELLS_ONLY_NAMES.test(program)) return false
  const unclear = [...patterns, ...inputs]
  if (unclear.some((word) => UNCLEAR_HIDDEN_NAME.test(word))) return true
  return [...given, ...inputs].some((word) => {
    const path = locate(word)!
    const found = unclear.includes(word) ? filesLike(path) : []
    if (found.length > MAX_FOUND) return true
    if (RUNS_UNASKED.test(program) && [word, ...found].some((name) => KNOWN_ONLY_TO_SHELL.test(name)))
      return true
    return [path, ...found].some((file) => {
      // Who reads all of a home reads its hidden files too.
      const holdsHome = file !== folder && within(realLocation(file), realLocation(homedir()))
      return holdsHome || isSecret(realLocation(file), realLocation(folder))
    })
  })
}

/** The files that a pattern finds. `cmd` finds some by names that nobody has given them, so there all count. */
function filesLike(path: string): string[] {
  const { root } = parse(path)
  const parts = path.slice(root.length).split(sep)
  return parts.reduce(
    (found, part) => {
      if (found.length > MAX_FOUND) return found
      if (!/[*?[{]/.test(part)) return found.map((folder) => join(folder, part))
      const isClear = process.platform !== 'win32' && !/[$\\]/.test(part)
      return found.flatMap((folder) => {
        const names = listFolder(folder).map(({ name }) => name)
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
