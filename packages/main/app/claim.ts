/**
 * Makes this process the one that runs for its data folder, or ends it. `npm start` does this before it changes any file
 * of the program: a version that is still running needs its own.
 */
import { errorText } from '@larkspan/core/result.ts'
import { claimSingleInstance } from '@larkspan/shell/singleInstance.ts'
import { getUserDataPath } from '@larkspan/system/getUserDataPath.ts'
import { AGENT_AT_WORK, MAY_STOP_AGENT, ownVersion, VERSION_FLAG } from './ownVersion.ts'

export const dataFolder = getUserDataPath()

await claimOrEnd(process.argv.slice(2))

async function claimOrEnd(args: string[]): Promise<void> {
  const sent = ownVersion ? [...args, VERSION_FLAG + ownVersion] : args
  const claim = await claimSingleInstance(dataFolder, sent, async (later) =>
    (await import('./lifecycle/startCore.ts')).answerLaterStart(later),
  ).catch((error) => end(1, `Larkspan cannot use its data folder ${dataFolder}: ${errorText(error)}`))
  if (claim.isFirst) return
  if (!ownVersion) return end(0, claim.answer)

  const [version, ...lines] = claim.answer.split('\n')
  if (version === ownVersion) return end(0, lines.join('\n'))
  if (version !== AGENT_AT_WORK)
    return end(
      1,
      'An older version of Larkspan is still running. Quit it (File > Quit, Quit in the menu of its tray icon, or Ctrl+C in its terminal), then start again.',
    )
  if (await confirm('An agent is at work in the version that is running. Stop it and start this one?'))
    return claimOrEnd([...args, MAY_STOP_AGENT])
  await end(1, 'The other version goes on.')
}

/** A start that nobody watches gets no answer, and that is a no. */
async function confirm(question: string): Promise<boolean> {
  const { createInterface } = await import('node:readline')
  const terminal = createInterface({ input: process.stdin, output: process.stdout })
  return new Promise<boolean>((resolve) => {
    terminal.question(`${question} (y/n) `, (answer) => resolve(/^y/i.test(answer.trim())))
    terminal.on('close', () => resolve(false))
  }).finally(() => terminal.close())
}

async function end(code: number, text: string): Promise<never> {
  await new Promise((written) => (code ? process.stderr : process.stdout).write(`${text}\n`, written))
  process.exit(code)
}
