/** The commands of the verifier. Nobody confirms them, so a word like "test" somewhere in one is not enough. */
import { isRiskyCommand } from '../commands/commandRisk.ts'
import { commandsIn } from '../commands/splitSegments.ts'
import { isVerificationOnlyCommand } from '../verification/verificationCommands.ts'

/** Among its first four words, so that the name of a test file does not count. */
const CHANGING_WORD = /^(?:\S+\s+){0,3}-*(?:install|uninstall|upload|flash|deploy|publish)\b/i

const SIGNS_OF_CHANGING = [
  /^(?:\S*[\\/])?git(?:\.exe)?(?:\s|$)/i,
  CHANGING_WORD,
  /^(?:npm|pnpm|yarn|cargo)\s+(?:i|add|un|rm|remove|up|update)\s/i,
  /\s--upload\b|arduino-cli.*\s-v?uv?\b|\s(?:-t|--target)\s+upload/i,
]

export function verifierMayRun(command: string): boolean {
  if (isRiskyCommand(command) || !isVerificationOnlyCommand(command)) return false
  const commands = command.replace(/["']/g, '').split(/[&|;]/).flatMap(commandsIn)
  return !commands.some((words) => SIGNS_OF_CHANGING.some((sign) => sign.test(words)))
}
