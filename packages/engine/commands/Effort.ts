/**
 * What may still be spent on a question about one command line. A text can hold another that is read in its turn, and a
 * variable can hold others, so even a short line could keep the whole program waiting.
 */
export class Effort {
  #left: number

  constructor(most: number) {
    this.#left = most
  }

  /** Then the answer is not known, and the user must be asked. */
  get isSpent(): boolean {
    return this.#left < 0
  }

  /** Whether that was still allowed. */
  spend(steps: number): boolean {
    this.#left -= steps
    return !this.isSpent
  }
}
