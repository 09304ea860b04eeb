/** Runs the commands of one build, as many at once as there are processors, and none after the first failure. */
import { availableParallelism } from 'node:os'
import { runProcess } from '@larkspan/system/runProcess.ts'

export type Write = (text: string, stream: 'stdout' | 'stderr') => void

export interface RunnerOptions {
  write: Write
  verbose: boolean
}

export class Runner {
  readonly #options: RunnerOptions
  readonly #waiting: (() => void)[] = []
  #freeSlots = availableParallelism()
  #failure: Error | undefined

  constructor(options: RunnerOptions) {
    this.#options = options
  }

  /** Prints a line of the verbose log. */
  log(line: string): void {
    if (this.#options.verbose) this.#options.write(`${line}\n`, 'stdout')
  }

  /** Runs commands one after the other and answers their output. Messages are printed at the end, never mixed with others. */
  async run(...commands: string[][]): Promise<string> {
    if (this.#freeSlots > 0) this.#freeSlots--
    else await new Promise<void>((resolve) => this.#waiting.push(resolve))
    try {
      if (this.#failure) throw this.#failure
      const run = await this.attempt(...commands)
      if (run.ok && run.stderr) this.#options.write(run.stderr, 'stderr')
      if (run.ok && run.code === 0) return run.stdout
      this.#failure ??= new Error(run.ok ? `exit status ${run.code}` : run.error)
      throw this.#failure
    } finally {
      const next = this.#waiting.shift()
      if (next) next()
      else this.#freeSlots++
    }
  }

  /** The same for commands whose failure and messages are the caller's business. */
  attempt(...commands: string[][]) {
    this.log(commands.map(quoteCommand).join('\n'))
    const [program, ...args] = commands.length === 1 ? commands[0]! : chain(commands)
    return runProcess(program!, args)
  }
}

/**
 * Several commands as one: Node.js needs longer to start a process than `objcopy` needs to run. The words
 * reach the shell as its parameters, so it interprets none of them.
 */
function chain(commands: string[][]): string[] {
  let position = 0
  const script = commands.map((words) => words.map(() => `"\${${++position}}"`).join(' ')).join(' && ')
  return ['/bin/sh', '-c', script, 'sh', ...commands.flat()]
}

export const quoteCommand = (command: string[]): string =>
  command.map((word) => (/[\s"]/.test(word) ? JSON.stringify(word) : word)).join(' ')

/** Like `Promise.all`, but a failure waits for the others: no compiler may write on after the build has answered. */
export async function finishAll<T>(tasks: Promise<T>[]): Promise<T[]> {
  await Promise.allSettled(tasks)
  return Promise.all(tasks)
}
