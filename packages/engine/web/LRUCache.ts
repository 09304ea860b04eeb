/** Keeps what was used last. An entry's life is counted from when it was written; reading does not extend it. */
export class LRUCache<Value> {
  readonly #entries = new Map<string, { value: Value; at: number }>()
  readonly #max: number
  readonly #ttlMs: number

  constructor(max: number, ttlMs: number) {
    this.#max = max
    this.#ttlMs = ttlMs
  }

  get(key: string): Value | undefined {
    const entry = this.#entries.get(key)
    this.#entries.delete(key)
    if (!entry || Date.now() - entry.at > this.#ttlMs) return undefined
    this.#entries.set(key, entry)
    return entry.value
  }

  set(key: string, value: Value): void {
    this.#entries.delete(key)
    this.#entries.set(key, { value, at: Date.now() })
    const [oldest = ''] = this.#entries.keys()
    if (this.#entries.size > this.#max) this.#entries.delete(oldest)
  }
}
