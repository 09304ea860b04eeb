/** A time limit that counts from the last sign of life: for work that may take long, but must not stand still. */
export class SilenceLimit implements Disposable {
  readonly #controller = new AbortController()
  readonly #laterMs: number
  #timer: NodeJS.Timeout

  /** Work that has begun may have more patience than work that has given no sign yet. */
  constructor(firstMs: number, laterMs = firstMs) {
    this.#laterMs = laterMs
    this.#timer = this.#start(firstMs)
  }

  /** Aborts when nothing has been heard for so long. */
  get signal(): AbortSignal {
    return this.#controller.signal
  }

  /** Takes each sign of life. */
  hear(): void {
    clearTimeout(this.#timer)
    this.#timer = this.#start(this.#laterMs)
  }

  [Symbol.dispose](): void {
    clearTimeout(this.#timer)
  }

  #start(milliseconds: number): NodeJS.Timeout {
    const reason = new DOMException(`Nothing came for ${milliseconds / 1000} s`, 'TimeoutError')
    return setTimeout(() => this.#controller.abort(reason), milliseconds)
  }
}
