/** The stand-in's command line: finds the command, runs it, and prints its answer or failure as the Arduino CLI does. */

import { parseArgs } from 'node:util'
import { errorText } from '@larkspan/core/result.ts'
import { installSystemPlatformOnce } from './catalogue/platformIndex.ts'
import { boardCommands } from './commands/board.ts'
import type { Command } from './commands/Command.ts'
import { compileCommand } from './commands/compile.ts'
import { coreCommands } from './commands/core.ts'
import { daemonCommand } from './commands/daemon.ts'
import { libCommands } from './commands/lib.ts'
import { uploadCommand } from './commands/upload.ts'
import { isDownloading, isOffline } from './network.ts'

const commands: Record<string, Command> = {
  ...boardCommands,
  ...coreCommands,
  ...libCommands,
  compile: compileCommand,
  daemon: daemonCommand,
  upload: uploadCommand,
}

const isJson = process.argv.includes('--json')
try {
  const answer = await runCommand(process.argv.slice(2).filter((word) => word !== '--json'))
  if (answer) console.log(JSON.stringify(answer, null, 2))
} catch (error) {
  console.error(isJson ? JSON.stringify({ error: errorText(error) }, null, 2) : errorText(error))
  process.exitCode = 1
}

function runCommand(words: string[]) {
  const found = Object.entries(commands).find(([name]) =>
    name.split(' ').every((word, at) => words[at] === word),
  )
  if (!found) {
    const known = Object.keys(commands).join(', ')
    throw new Error(`unknown command "${words.slice(0, 2).join(' ')}" for "arduino-cli"; there are: ${known}`)
  }
  const [name, command] = found
  const args = words.slice(name.split(' ').length)
  const { values, positionals } = parseArgs({ args, options: command.flags ?? {}, allowPositionals: true })
  const [least, most] = command.operands
  if (positionals.length < least || positionals.length > most)
    throw new Error(`"${name}" does not take ${positionals.length} argument(s)`)
  if (name !== 'daemon' && isDownloading()) throw new Error('Error initializing instance: file exists')
  if (name.endsWith(' search') && isOffline())
    return name === 'core search' ? Promise.reject(new Error('Some indexes could not be updated.')) : {}
  installSystemPlatformOnce()
  return command.run({
    operands: positionals,
    has: (flag) => values[flag] !== undefined,
    value: (flag) => values[flag]?.toString(),
    print: isJson ? () => {} : console.log,
  })
}
