/** The commands of the verifier. Nobody confirms them, so a word like "test" somewhere in one is not enough. */
import { isRiskyCommand } from '../commands/commandRisk.ts'
import { readCommands } from '../commands/readCommands.ts'
import { isVerificationOnlyCommand } from '../verification/verificationCommands.ts'

/** Among its first four words, so that the name of a test file does not count. */
const CHANGING_WORD = /^(?:\S+\s+){0,3}-*(?:install|uninstall|upload|flash|deploy|publish)\b/i

/** A "test" or "build" after one of these is the name of what it changes, or of what it writes to a board. */
const CHANGING_PROGRAMS = [
  ...['git', 'svn', 'hg', 'unlink', 'shred', 'ln', 'chmod', 'chown', 'rsync', 'scp'],
  ...['tar', 'bsdtar', 'gtar', 'unzip', '7z', 'gzip', 'gunzip', 'xz', 'kill', 'pkill', 'killall'],
  ...['avrdude', 'bossac', 'dfu-util', 'esptool', 'openocd', 'picotool', 'st-flash'],
]

const SIGNS_OF_CHANGING = [
  new RegExp(
    String.raw`^(?:py\S*\s+(?:-m\s+)?)?(?:\S*[\\/])?(?:${CHANGING_PROGRAMS.join('|')})(?:\.exe|\.py)?(?:\s|$)`,
    'i',
  ),
  CHANGING_WORD,
  /^(?:npm|pnpm|yarn|cargo)\s+(?:i|add|un|rm|remove|up|update)\s/i,
  /\s--upload\b|arduino-cli(?:(?!arduino-cli).)*\s-v?uv?\b|\s(?:-t\s+|--target[\s=]+)upload|^idf\.py\s.*\s\S*flash\b/i,
  /\s--(?:fix|write|in-place)(?:\s|$)|^gofmt\s.*-w/i,
  /^(?:black|isort|autopep8|yapf|rustfmt|cargo\s+fmt)\b(?!.*\s--(?:check|diff))/i,
]
/** There nothing is kept. */
const NOWHERE = /^(?:\/dev\/null|nul|-)$/i

export function verifierMayRun(command: string): boolean {
  if (isRiskyCommand(command) || !isVerificationOnlyCommand(command)) return false
  return !readCommands(command).some(
    ({ program, call, words }) =>
      program.writes(call).some((file) => !NOWHERE.test(file)) ||
      SIGNS_OF_CHANGING.some((sign) => sign.test(words.join(' '))),
  )
}
