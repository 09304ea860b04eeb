/** The newest lines of a log that may go on for days. Each keeps its number while older ones leave. */

/** A day of a board that measures each second. */
const MAX_LINES = 100_000
/** Of a board that ends no line. */
const MAX_CHARS = 20_000_000

export class NewestLines {
  /** Oldest first. */
  readonly lines: string[] = []
  /** How many came before those. */
  dropped = 0
  /** Some of them had to go, and nobody has cleared the log since. */
  isCut = false
  #chars = 0

  add(line: string): void {
    this.lines.push(line)
    this.#chars += line.length
    if (this.lines.length <= MAX_LINES && this.#chars <= MAX_CHARS) return
    this.isCut = true
    // A tenth at a time: whenever one leaves, all others have to move.
    this.#drop(Math.ceil(this.lines.length / 10))
  }

  clear(): void {
    this.isCut = false
    this.#drop(this.lines.length)
  }

  /** With `notice` in place of the first line where older ones are missing. */
  copy(notice: string): string[] {
    const lines = this.lines.slice()
    if (this.isCut) lines[0] = notice
    return lines
  }

  #drop(count: number): void {
    for (const { length } of this.lines.splice(0, count)) this.#chars -= length
    this.dropped += count
  }
}
