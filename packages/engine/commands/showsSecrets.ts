/** Whether a command shows what the user has not meant for a model: keys, passwords, and what programs keep in hidden files. */
import { homedir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { listFolder } from '@larkspan/system/lookAround.ts'
import { realLocation, within } from '@larkspan/system/pathGuard.ts'
import { isManagedOutputPath } from '../results/toolOutput.ts'
import { withoutQuotes } from './commandWrites.ts'
import { readCommands, type ShellCommand } from './readCommands.ts'

const SENSITIVE_PATH =
  /\.(?:ssh|aws|gnupg)[\\/]|id_(?:rsa|ed25519|dsa|ecdsa)|\.pem\b|credentials|\.(?:env|npmrc|netrc|bash_history)\b|\.config[\\/]\S*(?:\bgh[\\/]|[*?[{])|\/environ\b/i
/** `$PWD` is none. */
const SECRET_VARIABLE = /[$%]\w*(?:key|token|secret|passw|credential|_(?:pass|pat|pwd)\b)/i
/** Such a name can turn out to be one of those: `~/.s?h`, `.en*`, `{.aws,x}`. */
const UNCLEAR_HIDDEN_NAME = /(?:^|[\s/{,])\.[^\s/]*[*?[{},$]/

const TELLS_ONLY_NAMES = /^(?:ls|dir|cd|tree|where|which|echo|find|stat)$/i
const RUNS_UNASKED = /^(?:cat|type|more|findstr)$/i
/** Paths that cannot be followed without the shell. */
const KNOWN_ONLY_TO_SHELL = /\$|^~[^/]|[*?[{].*\/|\/self\/cwd/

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
    UNCLEAR_HIDDEN_NAME.test(received) ||
    readCommands(command, folder).some((each) => printsSecret(each, folder))
  )
}

/** A stranger's folder may bring along a link to a secret, under an innocent name. */
function printsSecret(
  { words: [program = '', ...given], inputs, locate }: ShellCommand,
  folder: string,
): boolean {
  if (TELLS_ONLY_NAMES.test(program)) return false
  return [...given, ...inputs].some((word) => {
    if (RUNS_UNASKED.test(program) && KNOWN_ONLY_TO_SHELL.test(word)) return true
    const path = locate(word)!
    // Who reads all of a home reads its hidden files too.
    if (path !== folder && within(realLocation(path), realLocation(homedir()))) return true
    const siblings = /[*?[{]/.test(word)
      ? listFolder(dirname(path)).map(({ name }) => join(dirname(path), name))
      : []
    return [path, ...siblings].some((file) => isSecret(realLocation(file), realLocation(folder)))
  })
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
