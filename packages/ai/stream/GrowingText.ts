/** A text that arrives in very many small pieces. With `+=` each piece would hold fifty bytes until the end. */

const PIECES_PER_JOIN = 1000

export class GrowingText {
  #joined = ''
  #pieces: string[] = []

  append(piece: string): void {
    if (this.#pieces.push(piece) < PIECES_PER_JOIN) return
    this.#joined = this.toString()
    this.#pieces = []
  }

  toString(): string {
    return this.#joined + this.#pieces.join('')
  }
}
