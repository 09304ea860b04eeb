/** The real core process, started in a home folder of its own. */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { appRoot } from '@larkspan/main/base/folders.ts'
import { endProcessTree } from '@larkspan/system/processTree.ts'
import type { Home } from './Home.ts'

const STOP_MS = 40_000

export interface ProgramOptions {
  /** Opens the real window, on the display that `env` names. */
  hasWindow?: boolean
  env?: NodeJS.ProcessEnv
  /** What is run in place of the core process itself, such as `npm start`. */
  command?: [program: string, ...args: string[]]
}

export class Program {
  readonly process: ChildProcess
  /** The exit code, once it has ended and closed its output. */
  readonly ended: Promise<number | null>
  /** Everything that it has printed so far. */
  output = ''

  constructor(home: Home, { hasWindow, env, command }: ProgramOptions = {}) {
    const [program, ...args] = command ?? [process.execPath, 'packages/main/app/index.ts']
    this.process = spawn(program, hasWindow ? args : [...args, '--headless'], {
      cwd: appRoot,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...home.env,
        NODE_COMPILE_CACHE: join(appRoot, '.cache', 'node'),
        LARKSPAN_STARTER: String(process.pid), // so that a test run that is killed leaves nothing behind
        ...env,
      },
    })
    for (const stream of [this.process.stdout, this.process.stderr])
      stream?.setEncoding('utf8').on('data', (text) => {
        this.output += text
        this.process.emit('output')
      })
    this.ended = once(this.process, 'close').then(([code]) => code)
  }

  /** Waits until the output matches; rejects with the output when the program ends first. */
  async printed(pattern: RegExp): Promise<RegExpExecArray> {
    for (let hasEnded = false; ; ) {
      const match = pattern.exec(this.output)
      if (match) return match
      if (hasEnded) throw new Error(`The program ended without printing ${pattern}:\n${this.output}`)
      hasEnded = await Promise.race([
        once(this.process, 'output').then(() => false),
        this.ended.then(() => true),
      ])
    }
  }

  /** The address of the workbench, with its key that works once. */
  async address(): Promise<string> {
    return (await this.printed(/^Workbench: (\S+)\n/m))[1]!
  }

  /** Ends it as a user's SIGTERM would, and answers its exit code. */
  async stop(): Promise<number | null> {
    this.process.kill('SIGTERM')
    const killer = setTimeout(() => endProcessTree(this.process.pid!), STOP_MS)
    return this.ended.finally(() => clearTimeout(killer))
  }
}
