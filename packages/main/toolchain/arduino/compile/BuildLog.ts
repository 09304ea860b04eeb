/** A build's output, kept and passed on in whole lines, wherever the daemon's messages happen to end. */
import { parseCompileErrors } from '@larkspan/core/sketch/errorParser.ts'
import type { BuildObstacle, CompileError, CompileResult } from '@larkspan/core/types/build.ts'
import type { BuilderResult } from '@larkspan/grpc/messages.ts'
import { decodeOutput } from '@larkspan/system/decodeOutput.ts'
import { generalError, isError } from './buildResults.ts'

/** What names no line of the code: the linker's reason, or the compiler's for not taking its flags. */
const COMPLAINT = /(?<=[\\/]ld(?:\.exe)?: |g(?:cc|\+\+)(?:\.exe)?: (?:fatal )?error: ).+/g

export interface BuildOutput {
  type: 'stdout' | 'stderr'
  /** One or more whole lines. */
  line: string
}

export class BuildLog {
  readonly chunks: string[] = []
  /** What the daemon says at the end, also of a build that has failed. */
  built?: BuilderResult
  readonly #onOutput: (output: BuildOutput) => void
  readonly #tails = { stdout: Buffer.alloc(0), stderr: Buffer.alloc(0) }

  constructor(onOutput: (output: BuildOutput) => void) {
    this.#onOutput = onOutput
  }

  receive(type: BuildOutput['type'], bytes: Buffer): void {
    const output = Buffer.concat([this.#tails[type], bytes])
    const end = output.lastIndexOf('\n') + 1
    this.#tails[type] = output.subarray(end)
    this.add(type, decodeOutput(output.subarray(0, end)))
  }

  add(type: BuildOutput['type'], line: string): void {
    if (!line) return
    this.chunks.push(line)
    this.#onOutput({ type, line })
  }

  /** Passes on the unfinished lines, and answers the compiler's messages. */
  end(): CompileError[] {
    for (const type of ['stdout', 'stderr'] as const)
      if (this.#tails[type].length > 0) this.receive(type, Buffer.from('\n'))
    return parseCompileErrors(this.chunks.join(''))
  }

  /**
   * The result of a build that failed. Where the compiler has named no error, the linker's or the daemon's reason is
   * one, and only there can an obstacle be to blame.
   */
  failure(reason: string, obstacle?: BuildObstacle): CompileResult {
    const errors = this.end()
    const result = { success: false, errors, outputLines: this.chunks }
    if (errors.some(isError)) return result
    const output = this.chunks.join('')
    // After the linker has refused a sketch that does not fit, the daemon only says "exit status 1".
    errors.push(generalError(output.match(COMPLAINT)?.at(-1) ?? reason))
    if (!output.includes(reason)) this.add('stderr', reason)
    return { ...result, obstacle }
  }
}
