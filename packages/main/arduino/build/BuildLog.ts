/** A build's output, kept and passed on in whole lines, wherever the daemon's messages happen to end. */
import { StringDecoder } from 'node:string_decoder'
import type { CompileError, CompileResult } from '@larkspan/core/types/build.ts'
import { parseCompileErrors } from '@larkspan/core/utils/errorParser.ts'
import { generalError, isError } from './buildResults.ts'

export interface BuildOutput {
  type: 'stdout' | 'stderr'
  /** One or more whole lines. */
  line: string
}

export class BuildLog {
  readonly chunks: string[] = []
  readonly #onOutput: (output: BuildOutput) => void
  readonly #decoders = { stdout: new StringDecoder(), stderr: new StringDecoder() }
  readonly #tails = { stdout: '', stderr: '' }

  constructor(onOutput: (output: BuildOutput) => void) {
    this.#onOutput = onOutput
  }

  receive(type: BuildOutput['type'], bytes: Buffer): void {
    const text = this.#tails[type] + this.#decoders[type].write(bytes)
    const end = text.lastIndexOf('\n') + 1
    this.#tails[type] = text.slice(end)
    this.add(type, text.slice(0, end))
  }

  add(type: BuildOutput['type'], line: string): void {
    if (!line) return
    this.chunks.push(line)
    this.#onOutput({ type, line })
  }

  /** Passes on the unfinished lines, and answers the compiler's messages. */
  end(): CompileError[] {
    for (const type of ['stdout', 'stderr'] as const)
      if (this.#tails[type]) this.receive(type, Buffer.from('\n'))
    return parseCompileErrors(this.chunks.join(''))
  }

  /** The result of a build that failed. Where the compiler has named no error, `reason` is all that the user has. */
  failure(reason: string): CompileResult {
    const errors = this.end()
    if (!errors.some(isError)) {
      errors.push(generalError(reason))
      if (!this.chunks.some((chunk) => chunk.includes(reason))) this.add('stderr', reason)
    }
    return { success: false, errors, outputLines: this.chunks }
  }
}
