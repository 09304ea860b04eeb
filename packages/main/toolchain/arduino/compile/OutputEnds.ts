/**
 * What the page gets of a build's output, which may have no end: the first part as it comes, and once the build is over
 * the last part, below a line that says how much stood between them.
 */
import { cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import { say } from '../../../base/say.ts'

/** An hour-long build with every command line of it. */
const MAX_FIRST = 10_000_000
const MAX_LAST = 100_000

/** Of a build that is over. */
export function bothEnds(output: string): string {
  const ends = new OutputEnds()
  return ends.take(output) + ends.takeLast()
}

export class OutputEnds {
  #room = MAX_FIRST
  #last = ''
  #leftOut = 0

  /** Takes whole lines, and answers those that may be shown now. */
  take(lines: string): string {
    if (lines.length <= this.#room) {
      this.#room -= lines.length
      return lines
    }
    const end = this.#room && lines.lastIndexOf('\n', this.#room - 1) + 1
    this.#room = 0
    this.#last += lines.slice(end)
    // Not with every line: the text is copied each time.
    if (this.#last.length > 2 * MAX_LAST) this.#shorten()
    return lines.slice(0, end)
  }

  /** What is still to be shown. */
  takeLast(): string {
    if (this.#last.length > MAX_LAST) this.#shorten()
    const last =
      this.#leftOut > 0 ? `${say('build.leftOut', { count: this.#leftOut })}\n${this.#last}` : this.#last
    this.#last = ''
    this.#leftOut = 0
    return last
  }

  #shorten(): void {
    const tail = cutTextFromEnd(this.#last, MAX_LAST)
    const last = tail.slice(tail.indexOf('\n') + 1)
    this.#leftOut += this.#last.slice(0, -last.length || undefined).split('\n').length - 1
    this.#last = last
  }
}
