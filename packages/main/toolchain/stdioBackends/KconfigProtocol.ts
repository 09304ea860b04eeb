/** Version 2 of the kconfig server's protocol: it tells its whole state once, then answers each request with the changes. */
import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { say } from '../../base/say.ts'
import { textArg } from '../../base/tools/toolContext.ts'
import type { LineProtocol } from './LineProtocol.ts'

export class KconfigProtocol implements LineProtocol {
  readonly #write: (json: string) => void
  readonly #state: Record<'values' | 'visible' | 'ranges', Fields> = { values: {}, visible: {}, ranges: {} }
  readonly #inTurn = oneAtATime()
  readonly #ended = new AbortController()
  /** Oldest first. One that has timed out stays and takes its late answer, or every later answer would be off by one. */
  readonly #waiters: ((answer: Fields) => void)[] = []
  readonly #firstMessage = this.#nextAnswer()

  constructor(write: (json: string) => void) {
    this.#write = write
  }

  async request(method: string, params: Fields, timeoutMs: number): Promise<unknown> {
    if (method !== 'init' && method !== 'get_values') {
      return this.#inTurn(() => this.#send(toRequest(method, params), timeoutMs))
    }
    await this.#wait(this.#firstMessage, timeoutMs)
    const state = structuredClone(this.#state)
    if (method === 'init') return state
    if (!params.symbol) return { values: state.values }
    const symbol = bareSymbol(params)
    return { symbol, value: state.values[symbol] ?? state.values[`CONFIG_${symbol}`] }
  }

  receive(message: Fields): boolean {
    for (const [key, known] of Object.entries(this.#state)) Object.assign(known, fieldsOf(message[key]))
    const isAnswer = isRecord(message.values) || listOf(message.error).length > 0
    const waiter = isAnswer ? this.#waiters.shift() : undefined
    waiter?.(message)
    return waiter !== undefined
  }

  failAll(reason: string): void {
    this.#ended.abort(new Error(reason))
  }

  async #send(request: Fields, timeoutMs: number): Promise<Fields> {
    await this.#wait(this.#firstMessage, timeoutMs)
    this.#write(JSON.stringify({ version: 2, ...request }))
    const answer = await this.#wait(this.#nextAnswer(), timeoutMs)
    const errors = listOf(answer.error)
    if (errors.length > 0) throw new Error(errors.join('; '))
    return answer
  }

  #nextAnswer(): Promise<Fields> {
    return new Promise((resolve) => this.#waiters.push(resolve))
  }

  async #wait(answer: Promise<Fields>, timeoutMs: number): Promise<Fields> {
    const { signal } = this.#ended
    try {
      return await unlessAborted(answer, AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)]))
    } catch {
      throw signal.reason ?? new Error(say('stdio.kconfigTimedOut', { timeoutMs }))
    }
  }
}

function toRequest(method: string, params: Fields): Fields {
  if (method === 'save' || method === 'load') return { [method]: params[method] ?? null }
  if (method !== 'set_values') return { [method]: params }
  return { set: params.values ?? (params.symbol ? { [bareSymbol(params)]: textArg(params.value) } : {}) }
}

const bareSymbol = ({ symbol }: Fields) => textArg(symbol).replace(/^CONFIG_/, '')
