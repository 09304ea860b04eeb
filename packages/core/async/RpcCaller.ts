/** The asking side of a JSON-RPC connection: every request ends, by its answer, its time limit or `failAll`. */
import type { RpcMessage } from '../types/lsp.ts'

// Both worlds have timers, but this package knows neither.
declare function setTimeout(callback: () => void, delayMs: number): unknown
declare function clearTimeout(timer: unknown): void

export class RpcCaller {
  readonly #write: (json: string) => void
  readonly #timeoutMs: number
  readonly #waiting = new Map<RpcMessage['id'], (answer: RpcMessage) => void>()
  #nextId = 1

  constructor(write: (json: string) => void, timeoutMs: number) {
    this.#write = write
    this.#timeoutMs = timeoutMs
  }

  /** Answers the other side's whole message; a failure on the way comes as a message with an `error` too. */
  request(
    method: string,
    params: unknown,
    limit = { timeoutMs: this.#timeoutMs, message: `LSP request timed out: ${method}` },
  ): Promise<RpcMessage> {
    const id = this.#nextId++
    return new Promise((resolve) => {
      const timer = setTimeout(() => this.#fail(id, limit.message), limit.timeoutMs)
      this.#waiting.set(id, (answer) => {
        clearTimeout(timer)
        this.#waiting.delete(id)
        resolve(answer)
      })
      this.#write(JSON.stringify({ jsonrpc: '2.0', id, method, params }))
    })
  }

  notify(method: string, params: unknown): void {
    this.#write(JSON.stringify({ jsonrpc: '2.0', method, params }))
  }

  /** Hands an answer to its request; any other message is passed over, and the answer is no. */
  settle(message: RpcMessage): boolean {
    // Some repeat the method in their answers.
    const isAnswer = message.method === undefined || 'result' in message || 'error' in message
    const request = isAnswer ? this.#waiting.get(message.id) : undefined
    request?.(message)
    return request !== undefined
  }

  failAll(reason: string): void {
    for (const id of this.#waiting.keys()) this.#fail(id, reason)
  }

  #fail(id: RpcMessage['id'], message: string): void {
    this.settle({ id, error: { code: -32603, message } })
  }
}
