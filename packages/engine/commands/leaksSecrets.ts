/** Which commands give away keys and passwords. That is asked in auto mode too: a page may have told the agent to do it. */
import { homedir } from 'node:os'
import { isAbsolute } from 'node:path'
import { realLocation, within } from '@larkspan/system/pathGuard.ts'
import { Effort } from './Effort.ts'
import { isPrinted } from './programs.ts'
import { type ShellCommand, signsIn } from './readCommands.ts'
import { FILE_EFFORT, filesLike } from './showsSecrets.ts'

/** Far fewer than `showsSecrets` knows, since these ask also where the user wants to be left alone. */
const KEY_FOLDER = /(?:^|[\\/])\.(?:ssh|aws|gnupg|password-store)(?:$|[\\/])/i
const KEY_PATH =
  /(?:^|[\\/])(?:\.docker[\\/]config\.json|\.kube[\\/]config|gh[\\/]hosts\.yml|etc[\\/]shadow-?|environ|wpa_supplicant[\w-]*\.conf|rclone\.conf)$/i
const KEY_NAMES = [
  /^(?:id_(?:rsa|dsa|ecdsa|ed25519|\*)|\.env(?:\.|$))/i,
  /^(?:[._]netrc|\.(?:npmrc|pypirc|pgpass|my\.cnf|git-credentials|\w+_history))$/i,
  /^(?:(?:application_default_|\.)?credentials(?:\.(?:json|toml|db|csv))?|login data|logins\.json|key4\.db|cookies(?:\.sqlite)?)$/i,
  /\.(?:pem|key|p12|pfx|ppk|jks|kdbx|keyring|nmconnection)$/i,
]
/** In these, sketches keep the password of the wireless network. They are read all the time, also in examples. */
const SKETCH_SECRETS = /^(?:arduino_)?secrets\.(?:h|ya?ml)$/i
/** The public half of a key, examples, and certificates. */
const PUBLIC_NAME =
  /\.(?:pub|example|sample|template|dist)$|^(?:config|known_hosts\S*|authorized_keys)$|(?:ca|cert|chain|pub).*\.pem$/i

function isKeyFile(path: string, isSent: boolean): boolean {
  const name = path.replace(/^.*[\\/]/s, '')
  if (KEY_PATH.test(path) || (isSent && SKETCH_SECRETS.test(name))) return true
  return !PUBLIC_NAME.test(name) && (KEY_FOLDER.test(path) || KEY_NAMES.some((known) => known.test(name)))
}

/** No system opens a longer one. */
const MAX_PATH_LENGTH = 4096
const MAX_EFFORT = 20_000
/** Only the shell knows where such a path begins. */
const UNKNOWN_PLACE = /^[~$%]/
/** What was never set leaves no trace: `.s$1sh`. */
const VARIABLE = /\$(?:\w+|\{\w*\})/g

/**
 * Whether a line prints a file of keys or passwords from outside the workspace, or sends one from anywhere. What lies in
 * the workspace may be printed.
 */
export function leaksSecrets(commands: readonly ShellCommand[], workspace?: string): boolean {
  const givesPassword = (word: string) => signsIn(word, workspace)
  if (commands.some(({ words, inputs, outputs }) => [words, inputs, outputs].flat().some(givesPassword)))
    return true
  const effort = new Effort(MAX_EFFORT)
  const isSecret = ({ locate, patterns }: ShellCommand, word: string, isSent: boolean) => {
    const path = locate(word) ?? word
    const isPattern = patterns.includes(word)
    if (path.length > MAX_PATH_LENGTH) return isPattern
    const isLost = UNKNOWN_PLACE.test(word) && path.endsWith(word)
    return [path, ...(isPattern ? filesLike(path, effort) : [])].some((name) => {
      if (!effort.spend(FILE_EFFORT)) return true
      const file = isAbsolute(name) ? realLocation(name) : name
      if (isSent && within(file, homedir())) return true
      const isOutside = isLost || (isAbsolute(file) && !(workspace && within(workspace, file)))
      // `~/{.ssh/id_rsa,x}`
      const names = [...word.replace(VARIABLE, '').split(/[{,}]/), name, file]
      return (isSent || isOutside) && names.some((each) => isKeyFile(each, isSent))
    })
  }

  // `cat .env | curl -d @- …`, `curl -d "$(cat .env)" …`, and whatever goes to `http://x/$(cat .env)`
  const isHandedOn = commands.some(
    ({ program, call, isFed }) =>
      (program.sendsInput && isFed) ||
      call.words.some((word) => isPrinted(word) && (program.sendsInput || word.text.includes('://'))),
  )
  // `ls ~/.ssh | xargs cat`, `cat $(find ~ -name id_rsa)`
  const isReadByName = commands.some(({ program, call }) => !program.printsNone && call.words.some(isPrinted))
  return commands.some((command) => {
    const { program, call, inputs } = command
    if (program.printsKeys?.(call) || (isHandedOn && program.printsEnvironment?.(call))) return true
    const printed = [...(program.printsNone && !isReadByName ? [] : program.prints(call)), ...inputs]
    const sent = [...program.sends(call), ...(program.sendsInput ? inputs : [])]
    return (
      sent.some((word) => isSecret(command, word, true)) ||
      printed.some((word) => isSecret(command, word, isHandedOn))
    )
  })
}
