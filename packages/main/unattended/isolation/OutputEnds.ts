/** The beginning and the end of a program's output, in bounded memory however much it prints. */

const END_BYTES = 32 * 1024
const GAP = '\n…（输出过长已省略中间部分）…\n'

export class OutputEnds {
  /** The middle is dropped as it grows. */
  #kept: Buffer = Buffer.alloc(0)
  #totalBytes = 0

  add(chunk: Buffer): void {
    this.#totalBytes += chunk.length
    const all = Buffer.concat([this.#kept, chunk])
    this.#kept =
      all.length > 2 * END_BYTES ? Buffer.concat([all.subarray(0, END_BYTES), all.subarray(-END_BYTES)]) : all
  }

  /** Both outputs as one text, cut between whole characters. */
  followedBy(other: OutputEnds): string {
    const all = Buffer.concat([this.#kept, other.#kept])
    if (this.#totalBytes + other.#totalBytes <= 2 * END_BYTES) return all.toString()
    const head = all
      .subarray(0, END_BYTES)
      .toString()
      .replace(/\uFFFD$/, '')
    const tail = all
      .subarray(-END_BYTES)
      .toString()
      .replace(/^\uFFFD{1,3}/, '')
    return head + GAP + tail
  }
}
