/** A time limit that counts from the last sign of life: for work that may take long, but must not stand still. */
export class SilenceLimit implements Disposable {
  readonly #controller = new AbortController()
  readonly #timer: NodeJS.Timeout

  constructor(milliseconds: number) {
    const reason = new DOMException(`Nothing came for ${milliseconds / 1000} s`, 'TimeoutError')
    this.#timer = setTimeout(() => this.#controller.abort(reason), milliseconds)
  }

  /** Aborts when nothing has been heard for so long. */
  get signal(): AbortSignal {
    return this.#controller.signal
  }

  /** Takes each sign of life. */
  hear(): void {
    this.#timer.refresh()
  }

  [Symbol.dispose](): void {
    clearTimeout(this.#timer)
  }
}
