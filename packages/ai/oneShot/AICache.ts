/** Answers to single prompts, kept for a short while, so that the same question is paid for once. */

const DEFAULT_CAPACITY = 200
const INCLUDE_DIRECTIVE = /#include\s+[<"].+?[>"]/g

export class AICache {
  /** How long the answers of each feature stay fresh, in milliseconds. */
  readonly TTL = { completion: 30_000, codeGeneration: 300_000, errorDiagnosis: 300_000, libraryRec: 600_000 }

  /** Least recently used first. */
  readonly #entries = new Map<string, { value: unknown; expiresAt: number }>()
  readonly #inFlight = new Map<string, Promise<unknown>>()
  readonly #maxSize: number

  constructor(maxSize = DEFAULT_CAPACITY) {
    this.#maxSize = maxSize
  }

  /** Stale entries count until something removes them. */
  get size(): number {
    return this.#entries.size
  }

  get<T>(key: string): T | undefined {
    const entry = this.#entries.get(key)
    this.#entries.delete(key)
    if (!entry || Date.now() > entry.expiresAt) return undefined
    this.#entries.set(key, entry)
    return entry.value as T
  }

  set(key: string, value: unknown, ttlMs: number): void {
    const [oldest] = this.#entries.keys()
    if (oldest !== undefined && this.size >= this.#maxSize) this.#entries.delete(oldest)
    this.#entries.set(key, { value, expiresAt: Date.now() + ttlMs })
  }

  /** Callers that ask while the answer is being computed share it, and its failure, which is not kept. */
  async getOrCompute<T>(key: string, ttlMs: number, factory: () => Promise<T>): Promise<T> {
    const known = this.get<T>(key) ?? (this.#inFlight.get(key) as Promise<T> | undefined)
    if (known !== undefined) return known
    const computation = factory()
    this.#inFlight.set(key, computation)
    try {
      const value = await computation
      this.set(key, value, ttlMs)
      return value
    } finally {
      this.#inFlight.delete(key)
    }
  }

  clear(): void {
    this.#entries.clear()
  }

  evictExpired(): void {
    for (const [key, { expiresAt }] of this.#entries) {
      if (Date.now() > expiresAt) this.#entries.delete(key)
    }
  }

  makeKey(...parts: (string | number)[]): string {
    return parts.join('::')
  }

  /** Short rather than unique: entries live for minutes at most. */
  hash(input: string): string {
    let hash = 0
    for (let index = 0; index < input.length; index++) hash = (hash * 31 + input.charCodeAt(index)) | 0
    return Math.abs(hash).toString(36)
  }

  completionKey(codeBefore = '', codeAfter = ''): string {
    const surroundings = `${codeBefore.slice(-2000)}\n<<<AFTER>>>\n${codeAfter.slice(0, 500)}`
    return this.makeKey('completion', this.hash(surroundings))
  }

  diagnosisKey(errorMessage = '', line = 0, sourceCode = ''): string {
    return this.makeKey(
      'diagnosis',
      this.#hashStart(errorMessage, 2000),
      line,
      this.#hashStart(sourceCode, 2000),
    )
  }

  codeGenKey(prompt = '', currentCode = '', targetBoard = ''): string {
    const parts = [this.#hashStart(prompt, 2000), this.#hashStart(currentCode, 3000), this.hash(targetBoard)]
    return this.makeKey('codegen', ...parts)
  }

  libraryRecKey(code = '', projectDescription = ''): string {
    const includes = this.hash(code.match(INCLUDE_DIRECTIVE)?.join('') ?? '')
    return this.makeKey(
      'librec',
      includes,
      this.#hashStart(code, 2000),
      this.#hashStart(projectDescription, 500),
    )
  }

  #hashStart(text: string, chars: number): string {
    return this.hash(text.slice(0, chars))
  }
}

const sharedCache = new AICache()

export const getAICache = (): AICache => sharedCache
