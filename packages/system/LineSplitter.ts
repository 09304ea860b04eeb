/** Turns the chunks of one stream into lines, wherever a chunk happens to end. */
import { StringDecoder } from 'node:string_decoder'

/** A sender that never ends its line (a board that talks binary) must not fill the memory. */
const MAX_LINE_LENGTH = 64 * 1024

/**
 * A line ends at any run of carriage returns and line feeds, so a progress bar that redraws itself gives a line
 * for each state, and there are no empty lines. With `keepEmptyLines` only a line feed ends a line, and
 * `keepReturns` then leaves a carriage return before it in the line.
 */
export class LineSplitter {
  readonly #decoder = new StringDecoder('utf8')
  readonly #onLine: (line: string) => void
  readonly #keepEmptyLines: boolean
  readonly #ending: RegExp
  #tail = ''

  constructor(onLine: (line: string) => void, { keepEmptyLines = false, keepReturns = false } = {}) {
    this.#onLine = onLine
    this.#keepEmptyLines = keepEmptyLines
    this.#ending = !keepEmptyLines ? /[\r\n]+/ : keepReturns ? /\n/ : /\r?\n/
  }

  /** What has come of the line that has not ended. */
  get unfinished(): string {
    return this.#tail
  }

  push(chunk: Uint8Array | string): void {
    const text = this.#tail + (typeof chunk === 'string' ? chunk : this.#decoder.write(chunk))
    const lines = text.split(this.#ending)
    this.#tail = lines.pop() ?? ''
    for (const line of lines) if (line || this.#keepEmptyLines) this.#onLine(line)
    if (this.#tail.length > MAX_LINE_LENGTH) this.#flush()
  }

  /** The stream is over: its unfinished line, unless blank, is a line too. */
  end(): void {
    this.#tail += this.#decoder.end()
    this.#flush()
  }

  #flush(): void {
    const line = this.#tail.replace(/\r$/, '')
    this.#tail = ''
    if (line.trim()) this.#onLine(line)
  }
}
